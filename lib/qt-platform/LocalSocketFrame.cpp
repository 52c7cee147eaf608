#include "qt-platform/LocalSocketFrame.h"

#include <QtEndian>

namespace frame {
namespace {

constexpr quint32 NullText = 0xFFFFFFFF;

} // namespace

QByteArray fromText(const QString& text) {
    const auto length = static_cast<quint64>(text.size()) * sizeof(QChar);
    if (length > MaximumLength) return {};

    QByteArray frame(static_cast<int>(sizeof(quint32) + length), Qt::Uninitialized);
    qToBigEndian(static_cast<quint32>(length), frame.data());
    qToBigEndian<quint16>(text.constData(), text.size(), frame.data() + sizeof(quint32));
    return frame;
}

Reader::Result Reader::read(QIODevice& device, QString& text) {
    if (!_length) {
        quint32 length = 0;
        if (device.bytesAvailable() < static_cast<qint64>(sizeof length)) return Result::Incomplete;
        device.read(reinterpret_cast<char*>(&length), sizeof length);
        length = qFromBigEndian(length);
        if (length == NullText) length = 0;
        if (length % sizeof(QChar) != 0 || length > MaximumLength) return Result::Corrupt;
        _length = length;
    }
    if (device.bytesAvailable() < *_length) return Result::Incomplete;

    text = QString(static_cast<int>(*_length / sizeof(QChar)), Qt::Uninitialized);
    device.read(reinterpret_cast<char*>(text.data()), *_length);
    qFromBigEndian<quint16>(text.constData(), text.size(), text.data());
    _length.reset();
    return Result::Text;
}

} // namespace frame
