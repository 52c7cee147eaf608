#include "system/ComponentInfo.h"

#include <cmath>

namespace helper {

void ComponentInfo::delayNextStart() {
    constexpr int mostAttempts = 20;
    if (_attempts < mostAttempts) ++_attempts;
    // The Fibonacci number of the attempt.
    const double goldenRatio = (1 + std::sqrt(5.0)) / 2;
    const std::chrono::seconds delay(std::lround(std::pow(goldenRatio, _attempts) / std::sqrt(5.0)));
    _nextStart = Clock::now() + delay;
}

} // namespace helper
