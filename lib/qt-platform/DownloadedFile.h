#pragma once

#include <memory>

#include <QFile>
#include <QString>

#include "common/FileTransferInfo.h"

namespace platform {
class NewFile;
}

// A file that takes its place when all of it is there, and replaces no other unless it may. When this object
// or the process goes first, nothing is left of it.
//
// QSaveFile would also wait until the disk has written everything: with gigabytes, that holds up other
// files for many seconds.
class DownloadedFile {
public:
    DownloadedFile(const QString& path, bool mayReplace);
    ~DownloadedFile();
    DownloadedFile(const DownloadedFile&) = delete;
    DownloadedFile& operator=(const DownloadedFile&) = delete;

    // Each of them is false after a failure. The first one also when there is no room for so much.
    bool open(qint64 size);
    bool write(const QByteArray& bytes);
    bool takePlace();
    // What was received so far is void.
    void clear() { _file.resize(0), _file.seek(0); }

    qint64 size() const { return _file.size(); }
    // Its name in the end.
    std::string name() const;
    // Of the last failure.
    common::FileProblem problem() const { return _problem; }

private:
    bool succeeds(bool isDone);

    const std::unique_ptr<platform::NewFile> _place;
    QFile _file;
    common::FileProblem _problem = common::FileProblem::None;
};
