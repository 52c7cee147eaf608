#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <string>
#include <utility>

namespace common {

// Decides which repeated messages may be logged. Any thread may call it.
class RepeatFilter {
public:
    // Returns false for a message that was let through within the interval.
    bool admit(const std::string& facility, const std::string& message, std::chrono::milliseconds interval);
    void clear();

private:
    using Clock = std::chrono::steady_clock;

    void makeRoom(Clock::time_point now);

    std::mutex _mutex;
    std::map<std::pair<std::string, std::string>, Clock::time_point> _deadlines;
};

} // namespace common
