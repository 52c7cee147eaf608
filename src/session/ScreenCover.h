#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <optional>

namespace solvane::service {

// What covers the customer's whole screen, as the system's prompt for administrator's rights does, comes
// again five seconds after it has gone, at the earliest: in between the customer gets to "Pause" and "End".
class ScreenCover {
public:
    void onGone() { _goneAt = Clock::now(); }

    std::int64_t timeUntilNextMs() const {
        using namespace std::chrono;
        if (!_goneAt) return 0;
        return std::max<std::int64_t>(ceil<milliseconds>(*_goneAt + 5s - Clock::now()).count(), 0);
    }

private:
    using Clock = std::chrono::steady_clock;

    std::optional<Clock::time_point> _goneAt;
};

} // namespace solvane::service
