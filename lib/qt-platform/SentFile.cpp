#include "qt-platform/SentFile.h"

#include <algorithm>

#include <QByteArray>
#include <QHashFunctions>
#include <QTimer>

namespace {

// More than a fast line takes between two looks.
constexpr qint64 mostBytesAhead = 8 << 20;
constexpr int lookMs = 20;

} // namespace

qint64 SentFile::readData(char* data, qint64 size) {
    if (_door->bytes && _read - *_door->bytes > mostBytesAhead) {
        QTimer::singleShot(lookMs, this, &SentFile::readyRead);
        return 0;
    }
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
    _door = std::make_shared<network::Door>();
    const auto size = _read;
    const auto checksum = _checksum;
    seek(0);
    QByteArray piece(1 << 16, Qt::Uninitialized);
    while (_read < size && read(piece.data(), std::min<qint64>(piece.size(), size - _read)) > 0) continue;
    return _read == size && _checksum == checksum;
}
