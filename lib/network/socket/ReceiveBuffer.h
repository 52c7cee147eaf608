#pragma once

#include <algorithm>
#include <cstddef>

#include "text/NonInitializingBuffer.h"

namespace network {

// Receives an announced number of bytes. The memory grows only with the bytes that have really arrived.
class ReceiveBuffer {
public:
    using Bytes = core::NonInitializingBuffer<unsigned char>;

    explicit ReceiveBuffer(std::size_t expected = 0) : _expected(expected) {}

    struct Room {
        unsigned char* data;
        std::size_t size;
    };
    // Where to put the next bytes. Never empty before all bytes have arrived.
    Room room() {
        if (_received == _bytes.size())
            _bytes.resize(std::min(_expected, std::max(2 * _received, firstSize)));
        return {_bytes.data() + _received, _bytes.size() - _received};
    }
    void commit(std::size_t size) { _received += size; }
    // Takes at most the bytes that are still expected. Returns how many it took.
    std::size_t append(const void* data, std::size_t size) {
        size = std::min(size, _expected - _received);
        if (_received + size > _bytes.size()) _bytes.resize(_received + size);
        std::copy_n(static_cast<const unsigned char*>(data), size, _bytes.data() + _received);
        commit(size);
        return size;
    }

    std::size_t received() const { return _received; }
    bool isFull() const { return _received == _expected; }
    Bytes take() {
        _bytes.resize(_received);
        _received = 0;
        return std::move(_bytes);
    }

private:
    static constexpr std::size_t firstSize = 64 * 1024;

    std::size_t _expected;
    std::size_t _received = 0;
    Bytes _bytes;
};

} // namespace network
