#pragma once

#include <cstdint>
#include <string>

namespace common::util {

// Since 1970, UTC.
std::int64_t getCurrentTimeMillis();

// Whole hours, east of Greenwich positive: half past five counts as five.
std::int64_t getUtcOffsetSeconds();

// The local time in the form that strftime takes, with three digits of milliseconds after a dot.
std::string formatLocalTime(std::int64_t epochMillis, const char* format);

} // namespace common::util
