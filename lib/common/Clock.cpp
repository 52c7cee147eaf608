#include "common/Clock.h"

#include <array>
#include <chrono>
#include <ctime>

namespace common::util {

std::int64_t getCurrentTimeMillis() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

std::int64_t getUtcOffsetSeconds() {
    const std::time_t now = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&now, &utc);
    std::tm local{};
    localtime_r(&now, &local);
    // Both are read as UTC, so that no daylight saving time is added.
    const std::int64_t offset = timegm(&local) - timegm(&utc);
    return offset / 3600 * 3600;
}

std::string formatLocalTime(std::int64_t epochMillis, const char* format) {
    const std::time_t seconds = epochMillis / 1000;
    std::tm local{};
    localtime_r(&seconds, &local);
    std::array<char, 64> text{};
    std::string result(text.data(), std::strftime(text.data(), text.size(), format, &local));
    // Three digits, with the zeros in front.
    return (result += '.').append(std::to_string(1000 + epochMillis % 1000), 1);
}

} // namespace common::util
