#include "qt-platform/SentFile.h"

#include <algorithm>

#include <QByteArray>
#include <QHashFunctions>
#include <QTimer>

namespace {

// More than a fast line sends between two checks.
constexpr qint64 mostBytesAhead = 8 << 20;
constexpr int lookMs = 20;

} // namespace

qint64 SentFile::readData(char* data, qint64 size) {
    if (_relayPort->bytes && _read - *_relayPort->bytes > mostBytesAhead) {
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

// When a server asks for a login, Qt sends the file again from its beginning.
bool SentFile::seek(qint64 position) {
    if (position == 0) {
        _read = 0;
        _checksum = firstChecksum;
    }
    return QFile::seek(position);
}

bool SentFile::hasWhatWasRead() {
    if (fileTime(FileModificationTime) == _changed) return true;
    _relayPort = std::make_shared<network::RelayPort>();
    const auto size = _read;
    const auto checksum = _checksum;
    seek(0);
    QByteArray piece(1 << 16, Qt::Uninitialized);
    while (_read < size && read(piece.data(), std::min<qint64>(piece.size(), size - _read)) > 0) continue;
    return _read == size && _checksum == checksum;
}
