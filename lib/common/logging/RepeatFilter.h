#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <string>
#include <utility>

namespace common {

// Tells which rate-limited messages may be logged now. Safe on all threads.
class RepeatFilter {
public:
    // False for a repeat that comes before the interval, counted from the last one let through, has passed.
    bool admit(const std::string& facility, const std::string& message, std::chrono::milliseconds interval);
    void clear();

private:
    using Clock = std::chrono::steady_clock;

    void makeRoom(Clock::time_point now);

    std::mutex _mutex;
    std::map<std::pair<std::string, std::string>, Clock::time_point> _deadlines;
};

} // namespace common
