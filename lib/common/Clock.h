#pragma once

#include <cstdint>
#include <string>

namespace common::util {

// Since 1970, in UTC.
std::int64_t getCurrentTimeMillis();

// In whole hours, positive east of Greenwich. Half past five counts as five.
std::int64_t getUtcOffsetSeconds();

// The local time, formatted as by strftime, with milliseconds at the end: ".123".
std::string formatLocalTime(std::int64_t epochMillis, const char* format);

} // namespace common::util
