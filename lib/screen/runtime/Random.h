#pragma once

#include <cstdint>

#include "text/Random.h"

inline void QDMGetRandomBytes(void* buffer, std::size_t count) {
    conversion::GenerateRandomBytes(buffer, count);
}
inline std::uint32_t QDMGetRandom32() {
    std::uint32_t value;
    QDMGetRandomBytes(&value, sizeof value);
    return value;
}
