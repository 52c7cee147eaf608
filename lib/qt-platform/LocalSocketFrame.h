#pragma once

#include <optional>

#include <QByteArray>
#include <QIODevice>
#include <QString>

// The form in which every local socket of the client carries a text: the length in bytes as 32 bits, then the
// text as UTF-16, all big-endian. It is what QDataStream makes of a QString.
namespace frame {

// What is longer is refused on both sides, before anything is kept of it.
constexpr quint32 MaximumLength = 128 * 1024 * 1024;

// Null when the text is too long.
QByteArray fromText(const QString& text);

// Takes the texts out of what has arrived. A frame that is not complete stays in the device's buffer,
// untouched, until the rest has come.
class Reader {
public:
    enum class Result { Text, Incomplete, Corrupt };

    // A text may be empty. After a corrupt frame nothing on this connection can be understood any more.
    Result read(QIODevice& device, QString& text);

private:
    std::optional<quint32> _length;
};

} // namespace frame
