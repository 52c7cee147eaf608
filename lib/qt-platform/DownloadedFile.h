#pragma once

#include <memory>

#include <QFile>
#include <QString>

#include "common/FileTransferInfo.h"

namespace platform {
class NewFile;
}

// A file that appears under its name only when it is complete. It replaces an existing file only if that is
// allowed. If this object is destroyed earlier, or the process ends, nothing is left on the disk.
//
// QSaveFile would also wait until the disk has written everything. With gigabytes, this delays other files
// for many seconds.
class DownloadedFile {
public:
    DownloadedFile(const QString& path, bool mayReplace);
    ~DownloadedFile();
    DownloadedFile(const DownloadedFile&) = delete;
    DownloadedFile& operator=(const DownloadedFile&) = delete;

    // These functions return false after a failure. The first one also does when the disk has no room for the
    // size.
    bool open(qint64 size);
    bool write(const QByteArray& bytes);
    bool takePlace();
    // Drops everything received so far.
    void clear() { _file.resize(0), _file.seek(0); }

    qint64 size() const { return _file.size(); }
    // The name that the file has got.
    std::string name() const;
    // The reason of the last failure.
    common::FileProblem problem() const { return _problem; }

private:
    bool succeeds(bool isDone);

    const std::unique_ptr<platform::NewFile> _place;
    QFile _file;
    common::FileProblem _problem = common::FileProblem::None;
};
