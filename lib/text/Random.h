#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// Random values from the cryptographic source of the system. They throw when that source fails.

namespace common::util {

// Letters of both cases and digits, all equally likely.
std::string generateRandomString(std::size_t count);
// A UUID of version 4, in lower case.
std::string generateUuid();
// Both ends are possible results.
std::int32_t randomInt(std::int32_t minimum, std::int32_t maximum);

} // namespace common::util

namespace conversion {

void GenerateRandomBytes(void* buffer, std::size_t length);

} // namespace conversion
