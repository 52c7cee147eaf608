#pragma once

#include <memory>

#include <QFile>
#include <QString>

namespace platform {
class NewFile;
}

// A file that takes its place when all of it is there. When this object or the process goes first, nothing is
// left of it.
//
// QSaveFile would also wait until the disk has written everything: with gigabytes, that holds up other
// files for many seconds.
class DownloadedFile {
public:
    explicit DownloadedFile(const QString& path);
    ~DownloadedFile();
    DownloadedFile(const DownloadedFile&) = delete;
    DownloadedFile& operator=(const DownloadedFile&) = delete;

    // Each of them is false after a failure.
    bool open();
    bool write(const QByteArray& bytes);
    bool takePlace();
    qint64 size() const { return _file.size(); }
    QString errorString() const { return _file.errorString(); }

private:
    const std::unique_ptr<platform::NewFile> _place;
    QFile _file;
};
