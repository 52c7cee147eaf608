#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "text/NonInitializingBuffer.h"

namespace network {

enum class Opcode : unsigned char { Continuation = 0, Text = 1, Binary = 2, Close = 8, Ping = 9, Pong = 10 };

using MaskingKey = std::array<unsigned char, 4>;

// The header of a frame. Its first part tells the length of the second.
struct FrameHeader {
    static constexpr std::size_t firstSize = 2;

    explicit FrameHeader(const unsigned char* first);

    std::size_t restSize() const;
    void readRest(const unsigned char* rest);
    // Whether the frame has a known kind and an allowed length.
    bool isAcceptable() const;

    Opcode opcode;
    bool isMasked;
    std::uint64_t length;
    MaskingKey key{};
};

void Mask(unsigned char* bytes, std::size_t size, const MaskingKey& key);

// Makes a whole frame. The payload is masked, as the protocol demands of a client.
core::NonInitializingBuffer<unsigned char> MakeFrame(Opcode opcode, const unsigned char* payload,
                                                     std::size_t size, const MaskingKey& key);

} // namespace network
