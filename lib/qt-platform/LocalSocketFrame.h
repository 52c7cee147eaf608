#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <QByteArray>
#include <QIODevice>
#include <QTextEncoder>

// The form in which every local socket of the client carries a text: the length in bytes as 32 bits, then the
// text as UTF-16, all big-endian. It is what QDataStream makes of a QString.
namespace frame {

// What is longer is refused on both sides, before anything is kept of it.
constexpr quint32 MaximumLength = 128 * 1024 * 1024;

// Null when the text is too long.
QByteArray fromText(std::string_view text);

// Takes the texts out of what arrives, in whatever pieces that is. One for each connection.
class Reader {
public:
    enum class Result { Text, Incomplete, Corrupt };

    // A text may be empty. After a corrupt frame nothing on this connection can be understood any more.
    Result read(QIODevice& device, std::string& text);

    // Whether a text has begun and not ended.
    bool isInsideText() const { return _encoder != nullptr; }

private:
    void readPieces(QIODevice& device);

    std::string _text;
    // In UTF-16 units.
    std::size_t _missing = 0;
    // There while a text arrives; remembers half a character between two pieces.
    std::unique_ptr<QTextEncoder> _encoder;
};

} // namespace frame
