#pragma once

#include <openssl/rand.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <new>

namespace platform {

template <std::size_t Size>
std::array<std::uint8_t, Size> randomBytes() {
    std::array<std::uint8_t, Size> bytes;
    // It fails only where the system has no random source at all.
    if (RAND_bytes(bytes.data(), static_cast<int>(Size)) != 1) throw std::bad_alloc();
    return bytes;
}

} // namespace platform
