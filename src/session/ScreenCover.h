#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <optional>

namespace solvane::service {

// Keeps five seconds between two pages that cover the customer's whole screen, such as the prompt for
// administrator's rights. In this time the customer can reach "Pause" and "End".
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
