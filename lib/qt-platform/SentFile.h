#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include "network/proxy/ProxyRelay.h"

// A file on its way out. What others write to it meanwhile would make it a mixture of the old one and the
// new.
class SentFile final : public QFile {
public:
    using QFile::QFile;

    // Opened, and before anything is read. Through a door it gives no more than goes on there: Qt takes all
    // that it gets for a proxy into the memory.
    void begin(std::shared_ptr<const network::Door> door) {
        _door = std::move(door);
        _changed = fileTime(FileModificationTime);
    }
    // Whether the file still has all that has been read of it. A log that has only grown has.
    bool hasWhatWasRead();

    bool seek(qint64 position) override;

protected:
    qint64 readData(char* data, qint64 size) override;

private:
    static constexpr uint firstChecksum = 1;

    std::shared_ptr<const network::Door> _door;
    QDateTime _changed;
    qint64 _read = 0;
    // Quick, since gigabytes go through it, and nobody is to be kept from forging it.
    uint _checksum = firstChecksum;
};
