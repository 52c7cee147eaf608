#include "qt-platform/SentFile.h"

#include <algorithm>

#include <QByteArray>
#include <QHashFunctions>

qint64 SentFile::readData(char* data, qint64 size) {
    const auto read = QFile::readData(data, size);
    if (read > 0) {
        _checksum = qHashBits(data, static_cast<std::size_t>(read), _checksum);
        _read += read;
    }
    return read;
}

// A server that wants to know who we are has it sent from its beginning again.
bool SentFile::seek(qint64 position) {
    if (position == 0) {
        _read = 0;
        _checksum = firstChecksum;
    }
    return QFile::seek(position);
}

bool SentFile::hasWhatWasRead() {
    if (fileTime(FileModificationTime) == _changed) return true;
    const auto size = _read;
    const auto checksum = _checksum;
    seek(0);
    QByteArray piece(1 << 16, Qt::Uninitialized);
    while (_read < size && read(piece.data(), std::min<qint64>(piece.size(), size - _read)) > 0) continue;
    return _read == size && _checksum == checksum;
}
