// The texts between the client's processes, as they come in pieces over a local socket.

#include <cstdint>
#include <cstdlib>

#include <QBuffer>

#include "qt-platform/LocalSocketFrame.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    QByteArray bytes(reinterpret_cast<const char*>(data) + 1, static_cast<int>(size) - 1);

    // As it stands, some bytes at a time.
    frame::Reader reader;
    std::string text;
    const int step = data[0] + 1;
    bool isCorrupt = false;
    for (int place = 0; place < bytes.size() && !isCorrupt; place += step) {
        QByteArray piece = bytes.mid(place, step);
        QBuffer device(&piece);
        device.open(QIODevice::ReadOnly);
        for (auto result = frame::Reader::Result::Text; result == frame::Reader::Result::Text;) {
            result = reader.read(device, text);
            isCorrupt = result == frame::Reader::Result::Corrupt;
        }
    }

    // And as a text that somebody sends: it comes as what it was, if it was one.
    const auto sent = QString::fromUtf8(bytes).toStdString();
    QByteArray whole = frame::fromText(sent);
    QBuffer device(&whole);
    device.open(QIODevice::ReadOnly);
    frame::Reader other;
    if (other.read(device, text) != frame::Reader::Result::Text || text != sent) std::abort();
    return 0;
}
