#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// Random values from the system's cryptographic source. They throw when that source fails; there is no
// fallback.

namespace common::util {

// Letters of both cases and digits, all equally likely.
std::string generateRandomString(std::size_t count);
// Version 4, in lower case.
std::string generateUuid();
// Both ends included.
std::int32_t randomInt(std::int32_t minimum, std::int32_t maximum);

} // namespace common::util

namespace conversion {

void GenerateRandomBytes(void* buffer, std::size_t length);

} // namespace conversion
