/*
 * Writes a download through a QFile on the descriptor that NewFile opens, and turns errno into a
 * FileProblem when a step fails. open() comes first, then write(), and takePlace() last, while the
 * handle is still open.
 */
#include "qt-platform/DownloadedFile.h"

#include <cerrno>

#include <QLoggingCategory>

#include "platform/system/ChosenFile.h"

namespace {

Q_LOGGING_CATEGORY(category, "DownloadedFile")

common::FileProblem problemOf(int error) {
    switch (error) {
        case ENOSPC:
        case EDQUOT:
        case EFBIG:
            return common::FileProblem::NoRoom;
        // The process has too many open files at the moment.
        case EMFILE:
        case ENFILE:
            return common::FileProblem::Cut;
        default:
            return common::FileProblem::NotWritable;
    }
}

} // namespace

DownloadedFile::DownloadedFile(const QString& path, bool mayReplace)
    : _place(std::make_unique<platform::NewFile>(path.toStdString(), mayReplace)) {}

DownloadedFile::~DownloadedFile() = default;

bool DownloadedFile::succeeds(bool isDone) {
    if (isDone) return true;
    // Read first, because logging can change errno.
    const int error = errno;
    qCCritical(category).noquote() << "failed to write the downloaded file:" << qt_error_string(error);
    _problem = problemOf(error);
    return false;
}

bool DownloadedFile::open(qint64 size) {
    const int file = _place->open(size);
    // _file owns the descriptor and closes it. Without a buffer, a full disk shows in the write()
    // that meets it and not in a later flush.
    return succeeds(file >= 0 && _file.open(file, QIODevice::WriteOnly | QIODevice::Unbuffered,
                                            QFileDevice::AutoCloseHandle));
}

bool DownloadedFile::write(const QByteArray& bytes) {
    return succeeds(_file.write(bytes) == bytes.size());
}

bool DownloadedFile::takePlace() {
    return succeeds(_place->takePlace(_file.handle()));
}

std::string DownloadedFile::name() const {
    return _place->name();
}
