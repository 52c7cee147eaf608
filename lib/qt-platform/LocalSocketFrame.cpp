#include "qt-platform/LocalSocketFrame.h"

#include <algorithm>
#include <array>
#include <utility>

#include <QTextCodec>
#include <QtEndian>

namespace frame {
namespace {

constexpr quint32 nullText = 0xFFFFFFFF;
// Texts are converted in pieces, so that a large one is not copied as a whole.
constexpr std::size_t pieceSize = 32 * 1024;

const QTextCodec* utf8() {
    static const auto* const codec = QTextCodec::codecForName("UTF-8");
    return codec;
}

} // namespace

QByteArray fromText(std::string_view text) {
    if (text.size() > MaximumLength / sizeof(QChar)) return {};

    QByteArray frame;
    frame.reserve(static_cast<int>(sizeof(quint32) + text.size() * sizeof(QChar)));
    frame.resize(sizeof(quint32));
    QTextDecoder decoder(utf8());
    for (std::size_t position = 0; position < text.size(); position += pieceSize) {
        const auto piece = text.substr(position, pieceSize);
        const auto units = decoder.toUnicode(piece.data(), static_cast<int>(piece.size()));
        const auto end = frame.size();
        frame.resize(end + units.size() * static_cast<int>(sizeof(QChar)));
        qToBigEndian<quint16>(units.constData(), units.size(), frame.data() + end);
    }
    qToBigEndian(static_cast<quint32>(frame.size() - sizeof(quint32)), frame.data());
    return frame;
}

Reader::Result Reader::read(QIODevice& device, std::string& text) {
    if (!isInsideText()) {
        quint32 length = 0;
        if (device.bytesAvailable() < static_cast<qint64>(sizeof length)) return Result::Incomplete;
        device.read(reinterpret_cast<char*>(&length), sizeof length);
        length = qFromBigEndian(length);
        if (length == nullText) length = 0;
        if (length % sizeof(QChar) != 0 || length > MaximumLength) return Result::Corrupt;

        _missing = length / sizeof(QChar);
        _text.reserve(_missing);
        _encoder = std::make_unique<QTextEncoder>(utf8(), QTextCodec::IgnoreHeader);
    }
    readPieces(device);
    if (_missing > 0) return Result::Incomplete;

    _encoder.reset();
    text = std::exchange(_text, {});
    return Result::Text;
}

void Reader::readPieces(QIODevice& device) {
    std::array<quint16, pieceSize> units;
    while (_missing > 0) {
        const auto arrived = static_cast<std::size_t>(device.bytesAvailable()) / sizeof(QChar);
        const auto count = std::min({_missing, arrived, units.size()});
        if (count == 0) return;
        device.read(reinterpret_cast<char*>(units.data()), static_cast<qint64>(count * sizeof(QChar)));
        qFromBigEndian<quint16>(units.data(), static_cast<qsizetype>(count), units.data());
        const auto piece =
            _encoder->fromUnicode(reinterpret_cast<const QChar*>(units.data()), static_cast<int>(count));
        _text.append(piece.constData(), static_cast<std::size_t>(piece.size()));
        _missing -= count;
    }
}

} // namespace frame
