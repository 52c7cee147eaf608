#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include "network/proxy/ProxyRelay.h"

// A file that is being sent. If another program changes it meanwhile, the server would get a mixture of the
// old and the new file.
class SentFile final : public QFile {
public:
    using QFile::QFile;

    // Call this after opening and before reading. The file is read only as fast as the relay sends it on: Qt
    // would load all of it into memory.
    void begin(std::shared_ptr<const network::RelayPort> relayPort) {
        _relayPort = std::move(relayPort);
        _changed = fileTime(FileModificationTime);
    }
    // Whether the part that was read is unchanged. A log file may have grown.
    bool hasWhatWasRead();

    bool seek(qint64 position) override;

protected:
    qint64 readData(char* data, qint64 size) override;

private:
    static constexpr uint firstChecksum = 1;

    std::shared_ptr<const network::RelayPort> _relayPort;
    QDateTime _changed;
    qint64 _read = 0;
    // A fast checksum, since files can have gigabytes. It only finds changes, and does not protect against
    // forgery.
    uint _checksum = firstChecksum;
};
