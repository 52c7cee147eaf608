#pragma once

#include <chrono>
#include <cstdint>

// Knows from the browser's reports what has arrived there. They are about packets, so that nothing is known
// while none is sent.
class LineWatch {
public:
    using Time = std::chrono::steady_clock::time_point;

    // By the library's numbers.
    void onSent(std::int64_t packet, Time now);

    struct Arrival {
        // For how long nothing had arrived before, although something was under way.
        std::chrono::nanoseconds silence;
        // Something before it has not, which a browser does not always say.
        bool hasLost;
    };
    // Of those that a report is about, the first and the last that the browser has.
    Arrival onArrived(std::int64_t first, std::int64_t last, Time now);

    bool isSomethingUnderWay() const { return _waitsSince != Time{}; }
    // For how long nothing has arrived although something is.
    std::chrono::nanoseconds silence(Time now) const;

private:
    // Time{} when nothing is under way.
    Time _waitsSince;
    std::int64_t _lastSent = -1;
    // The first that has had no answer.
    std::int64_t _expected = 0;
};
