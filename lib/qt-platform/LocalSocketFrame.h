#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <QByteArray>
#include <QIODevice>
#include <QTextEncoder>

// The form of a text on all local sockets of the client: the length in bytes as 32 bits, then the text as
// UTF-16, all big-endian. QDataStream writes a QString the same way.
namespace frame {

// Longer texts are refused on both sides.
constexpr quint32 MaximumLength = 128 * 1024 * 1024;

// Returns null when the text is too long.
QByteArray fromText(std::string_view text);

// Reads the texts of one connection from pieces of any size.
class Reader {
public:
    enum class Result { Text, Incomplete, Corrupt };

    // A text may be empty. After a corrupt frame, nothing more can be read from this connection.
    Result read(QIODevice& device, std::string& text);

    // Whether a text has arrived only in part.
    bool isInsideText() const { return _encoder != nullptr; }

private:
    void readPieces(QIODevice& device);

    std::string _text;
    // The missing part of the text, in UTF-16 units.
    std::size_t _missing = 0;
    // Exists while a text arrives. It keeps half a character between two pieces.
    std::unique_ptr<QTextEncoder> _encoder;
};

} // namespace frame
