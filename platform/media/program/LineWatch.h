#pragma once

#include <chrono>
#include <cstdint>

// Evaluates the browser's reports on packets that have arrived. Without sent packets there are no reports.
class LineWatch {
public:
    using Time = std::chrono::steady_clock::time_point;

    // The packets have the library's numbers.
    void onSent(std::int64_t packet, Time now);

    struct Arrival {
        // How long no packet had arrived before, although some were sent.
        std::chrono::nanoseconds silence;
        // An earlier packet was lost. Browsers don't always report this.
        bool hasLost;
    };
    // The first and the last packet that a report confirms.
    Arrival onArrived(std::int64_t first, std::int64_t last, Time now);

    bool isSomethingUnderWay() const { return _waitsSince != Time{}; }
    // How long no packet has arrived although some were sent.
    std::chrono::nanoseconds silence(Time now) const;

private:
    // Time{} while no packet is under way.
    Time _waitsSince;
    std::int64_t _lastSent = -1;
    // The first packet without a report.
    std::int64_t _expected = 0;
};
