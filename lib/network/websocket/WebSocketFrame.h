#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "text/NonInitializingBuffer.h"

namespace network {

enum class Opcode : unsigned char { Continuation = 0, Text = 1, Binary = 2, Close = 8, Ping = 9, Pong = 10 };

using MaskingKey = std::array<unsigned char, 4>;

// What stands before the payload of a frame. It comes in two parts, the first of which tells how long the
// second is.
struct FrameHeader {
    static constexpr std::size_t firstSize = 2;

    explicit FrameHeader(const unsigned char* first);

    std::size_t restSize() const;
    void readRest(const unsigned char* rest);
    // A known kind, and no longer than such a frame may be, or than the client takes.
    bool isAcceptable() const;

    Opcode opcode;
    bool isMasked;
    std::uint64_t length;
    MaskingKey key{};
};

void Mask(unsigned char* bytes, std::size_t size, const MaskingKey& key);

// A whole frame, masked with the key as everything from a client is.
core::NonInitializingBuffer<unsigned char> MakeFrame(Opcode opcode, const unsigned char* payload,
                                                     std::size_t size, const MaskingKey& key);

} // namespace network
