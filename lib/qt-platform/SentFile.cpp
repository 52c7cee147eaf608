#include "qt-platform/SentFile.h"

#include <algorithm>
#include <utility>

#include <QHashFunctions>

using common::FileProblem;

namespace {

// Uses another QFile, since each of them asks the disk only once.
QDateTime timeOfChange(const QFile& file) {
    QFile same;
    same.open(file.handle(), QIODevice::ReadOnly);
    return same.fileTime(QFileDevice::FileModificationTime);
}

} // namespace

bool SentFile::open(int descriptor) {
    if (!_file.open(descriptor, QIODevice::ReadOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle))
        return false;
    _changed = timeOfChange(_file);
    _size = _file.size();
    return true;
}

std::string_view SentFile::read() {
    constexpr std::int64_t longestPiece = 1 << 18;
    _piece.resize(static_cast<int>(std::min(_size - _read, longestPiece)));
    const auto size = static_cast<std::size_t>(std::max<qint64>(_file.read(_piece.data(), _piece.size()), 0));
    _checksum = qHashBits(_piece.data(), size, _checksum);
    _read += static_cast<std::int64_t>(size);
    return {_piece.data(), size};
}

FileProblem SentFile::findProblem() {
    if (_file.error() == QFileDevice::ReadError) return FileProblem::Unreadable;
    if (timeOfChange(_file) == _changed) return FileProblem::None;
    // Read it again.
    const auto checksum = std::exchange(_checksum, firstChecksum);
    _size = std::exchange(_read, 0);
    _file.seek(0);
    while (!read().empty()) continue;
    return _read == _size && _checksum == checksum ? FileProblem::None : FileProblem::Changed;
}
