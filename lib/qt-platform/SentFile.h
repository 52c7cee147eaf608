#pragma once

#include <cstdint>
#include <string_view>

#include <QDateTime>
#include <QFile>

#include "common/FileTransferInfo.h"

// A file that is being sent. If another program changes it meanwhile, the server would get a mixture of the
// old and the new file.
class SentFile final {
public:
    bool open(int descriptor);
    // The next piece, valid until the next call. Empty at the end, and when the file can't be read.
    std::string_view read();

    // The size at the beginning. A log file may grow meanwhile.
    std::int64_t size() const { return _size; }
    std::int64_t sent() const { return _read; }
    QString errorString() const { return _file.errorString(); }
    // What was wrong with the file until now.
    common::FileProblem findProblem();

private:
    // Qt is slow with 0.
    static constexpr uint firstChecksum = 1;

    QFile _file;
    QByteArray _piece;
    QDateTime _changed;
    std::int64_t _size = 0;
    std::int64_t _read = 0;
    // A fast checksum, since files can have gigabytes. It only finds changes, and does not protect against
    // forgery.
    uint _checksum = firstChecksum;
};
