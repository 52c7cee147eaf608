/*
 * Translates between WebSocket frames and bytes. A received header is parsed in two stages, since
 * its first two bytes tell how many more follow. Outgoing frames are built whole, final and
 * masked, in one buffer.
 */
#include "network/websocket/WebSocketFrame.h"

#include <algorithm>
#include <cstring>

namespace network {
namespace {

constexpr unsigned char finalFrame = 0x80, masked = 0x80;
// These values of the length field mean that the real length follows, in two or in eight bytes.
constexpr unsigned char twoBytes = 126, eightBytes = 127;

// RFC 6455 allows control frames no more than this. The limit for data frames, 256 MiB, is this
// client's own.
constexpr std::uint64_t longestControl = 125;
constexpr std::uint64_t longestPayload = 256 * 1024 * 1024;

std::size_t lengthSize(std::uint64_t firstLength) {
    return firstLength == twoBytes ? 2 : firstLength == eightBytes ? 8 : 0;
}

} // namespace

FrameHeader::FrameHeader(const unsigned char* first)
    : opcode(static_cast<Opcode>(first[0] & 0x0F)), isMasked(first[1] & masked), length(first[1] & 0x7F) {}

// Call this before readRest(), which replaces the length field with the real length. A masked
// frame of 300 bytes has 2 + 4 = 6 bytes left here.
std::size_t FrameHeader::restSize() const {
    return lengthSize(length) + (isMasked ? key.size() : 0);
}

void FrameHeader::readRest(const unsigned char* rest) {
    if (const auto size = lengthSize(length); size > 0) {
        length = 0;
        // The highest byte comes first: 0x01 0x2C gives 1, then 1 * 256 + 44 = 300.
        for (std::size_t i = 0; i < size; ++i) length = length << 8 | *rest++;
    }
    if (isMasked) std::copy_n(rest, key.size(), key.begin());
}

bool FrameHeader::isAcceptable() const {
    switch (opcode) {
        case Opcode::Continuation:
        case Opcode::Text:
        case Opcode::Binary:
            return length <= longestPayload;
        case Opcode::Close:
        case Opcode::Ping:
        case Opcode::Pong:
            return length <= longestControl;
    }
    return false;
}

// Masks eight bytes at a time.
void Mask(unsigned char* bytes, std::size_t size, const MaskingKey& key) {
    // Holds the 4-byte key twice. Key and data are both copied as raw bytes, so the byte order of
    // the machine does not matter.
    std::uint64_t wideKey, word;
    std::memcpy(&wideKey, key.data(), key.size());
    std::memcpy(reinterpret_cast<unsigned char*>(&wideKey) + key.size(), key.data(), key.size());
    std::size_t i = 0;
    for (; i + sizeof(word) <= size; i += sizeof(word)) {
        std::memcpy(&word, bytes + i, sizeof(word));
        word ^= wideKey;
        std::memcpy(bytes + i, &word, sizeof(word));
    }
    // Starts at a multiple of 8, so the key starts over as well. Of 11 bytes, the last three use
    // key bytes 0, 1 and 2.
    for (; i < size; ++i) bytes[i] ^= key[i % key.size()];
}

core::NonInitializingBuffer<unsigned char> MakeFrame(Opcode opcode, const unsigned char* payload,
                                                     std::size_t size, const MaskingKey& key) {
    // Picks the shortest form: 125 is stored directly, 126 takes two more bytes, 65536 takes
    // eight.
    const unsigned char firstLength = size <= longestControl ? static_cast<unsigned char>(size)
                                      : size <= 0xFFFF       ? twoBytes
                                                             : eightBytes;
    const auto more = lengthSize(firstLength);
    core::NonInitializingBuffer<unsigned char> frame;
    frame.resize(FrameHeader::firstSize + more + key.size() + size);
    auto* next = frame.data();
    *next++ = finalFrame | static_cast<unsigned char>(opcode);
    *next++ = masked | firstLength;
    // Writes the highest byte first: 300 becomes 0x01, then 0x2C.
    for (auto i = more; i-- > 0;)
        *next++ = static_cast<unsigned char>(static_cast<std::uint64_t>(size) >> 8 * i);
    next = std::copy(key.begin(), key.end(), next);
    std::copy_n(payload, size, next);
    // Masks the copy, so the caller's payload stays as it was.
    Mask(next, size, key);
    return frame;
}

} // namespace network
