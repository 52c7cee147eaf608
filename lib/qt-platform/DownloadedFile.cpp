#include "qt-platform/DownloadedFile.h"

#include <filesystem>

#include <QFileInfo>
#include <QUuid>

namespace {

// Where a link leads. What it leads to may not be there yet.
QString placeOf(const QString& path) {
    const QFileInfo place(path);
    return place.isSymLink() ? place.symLinkTarget() : place.absoluteFilePath();
}

// Short, since the file's own name may be as long as names can be.
QString placeBeside(const QString& path) {
    return QFileInfo(path).path() + '/' + QUuid::createUuid().toString(QUuid::Id128).left(12) + ".part";
}

} // namespace

DownloadedFile::DownloadedFile(const QString& path) : _path(placeOf(path)), _file(placeBeside(_path)) {}

DownloadedFile::~DownloadedFile() {
    // Nothing is there any more when it has taken its place.
    _file.remove();
}

bool DownloadedFile::open() {
    const QFileInfo former(_path);
    if (former.exists() && !(former.isFile() && former.isWritable())) return false;
    if (!_file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered)) return false;
    if (former.exists()) _file.setPermissions(former.permissions());
    return true;
}

bool DownloadedFile::write(const QByteArray& bytes) {
    return _file.write(bytes) == bytes.size();
}

bool DownloadedFile::takePlace() {
    _file.close();
    std::error_code error;
    std::filesystem::rename(QFile::encodeName(_file.fileName()).data(), QFile::encodeName(_path).data(),
                            error);
    return !error;
}
