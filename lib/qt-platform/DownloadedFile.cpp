#include "qt-platform/DownloadedFile.h"

#include "platform/system/ChosenFile.h"

DownloadedFile::DownloadedFile(const QString& path)
    : _place(std::make_unique<platform::NewFile>(path.toStdString())) {}

DownloadedFile::~DownloadedFile() = default;

bool DownloadedFile::open() {
    const int file = _place->open();
    return file >= 0 &&
           _file.open(file, QIODevice::WriteOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle);
}

bool DownloadedFile::write(const QByteArray& bytes) {
    return _file.write(bytes) == bytes.size();
}

bool DownloadedFile::takePlace() {
    return _place->takePlace(_file.handle());
}
