/*
 * Lays a frame out as bytes and reads it back. Each text has its length in four bytes before it,
 * and numbers go lowest byte first. Nothing in the bytes names a field, so encode and decode must
 * keep the same order. Reader works on a view, so the bytes must outlive it, while the decoded
 * frame owns its texts.
 */
#include "interprocess/queues/DataLinkFrame.h"

#include <type_traits>

namespace interprocess {
namespace {

// The numbers and flags.
constexpr std::size_t fixedSize = 23;

template <typename Number>
void append(std::string& bytes, Number number) {
    // Unsigned, so that shifting a negative number brings in zeros. A 32-bit 258 becomes the bytes
    // 2, 1, 0, 0.
    auto rest = static_cast<std::make_unsigned_t<Number>>(number);
    for (std::size_t i = 0; i < sizeof(Number); ++i) {
        bytes += static_cast<char>(rest & 0xFF);
        if constexpr (sizeof(Number) > 1) rest >>= 8;
    }
}

void appendText(std::string& bytes, const std::string& text) {
    append(bytes, static_cast<std::uint32_t>(text.size()));
    bytes += text;
}

// Takes the parts of a frame off its front.
class Reader {
public:
    Reader(std::string_view bytes, common::ILogger& logger) : _bytes(bytes), _logger(logger) {}

    // 0 when the frame ends before it.
    template <typename Number>
    Number number() {
        std::make_unsigned_t<Number> value = 0;
        const auto bytes = take(sizeof(Number));
        for (std::size_t i = 0; i < bytes.size(); ++i) {
            // Goes through unsigned char, since a negative char would set all the higher bits. The
            // bytes 2 and 1 give 2 + (1 << 8) = 258.
            value |= static_cast<decltype(value)>(
                static_cast<decltype(value)>(static_cast<unsigned char>(bytes[i])) << (8 * i));
        }
        return static_cast<Number>(value);
    }
    std::string text() { return std::string(take(number<std::uint32_t>())); }

private:
    std::string_view take(std::size_t size) {
        if (size == 0) {
            _logger.error("Try to read 0 bytes.");
            return {};
        }
        // A length that claims more than is left reads as an empty text, and nothing is taken.
        if (size > _bytes.size()) {
            _logger.error("Try to read more bytes than buffer size. Buffer size: %lu, Try to read: %lu",
                          static_cast<unsigned long>(_bytes.size()), static_cast<unsigned long>(size));
            return {};
        }
        const auto taken = _bytes.substr(0, size);
        _bytes.remove_prefix(size);
        return taken;
    }

    std::string_view _bytes;
    common::ILogger& _logger;
};

} // namespace

std::string DataLinkFrame::encode() const {
    std::string bytes;
    bytes.reserve(fixedSize + from.size() + to.size() + payload.size());
    appendText(bytes, from);
    appendText(bytes, to);
    append(bytes, static_cast<std::uint8_t>(sync));
    append(bytes, id);
    append(bytes, static_cast<std::uint8_t>(toListener));
    append(bytes, static_cast<std::uint8_t>(ack));
    appendText(bytes, payload);
    return bytes;
}

DataLinkFrame DataLinkFrame::decode(std::string_view bytes, common::ILogger& logger) {
    Reader reader(bytes, logger);
    DataLinkFrame frame;
    frame.from = reader.text();
    // The rest keeps its defaults, so the caller must check the addressee and the payload.
    if (frame.from.empty()) {
        logger.error("From is empty in message");
        return frame;
    }
    frame.to = reader.text();
    if (frame.to.empty()) {
        logger.error("To is empty in message");
        return frame;
    }
    frame.sync = reader.number<std::uint8_t>() == 1;
    frame.id = reader.number<std::int64_t>();
    frame.toListener = reader.number<std::uint8_t>() != 0;
    frame.ack = reader.number<std::uint8_t>() == 1;
    frame.payload = reader.text();
    return frame;
}

std::size_t DataLinkFrame::room(std::size_t frameSize, std::string_view from, std::string_view to) {
    // fixedSize is three lengths of 4 bytes, an id of 8 and three flags of 1, thus 23.
    const auto used = fixedSize + from.size() + to.size();
    // With a frame of 100 bytes and names of 5 and 7, 65 are left. The comparison keeps the
    // unsigned subtraction from wrapping when the names alone fill the frame.
    return frameSize > used ? frameSize - used : 0;
}

} // namespace interprocess
