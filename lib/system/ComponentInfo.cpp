#include "system/ComponentInfo.h"

#include <algorithm>
#include <cmath>

namespace helper {

void ComponentInfo::delayNextStart() {
    constexpr int mostAttempts = 20;
    if (_attempts < mostAttempts) ++_attempts;
    _nextStart = Clock::now() + delay();
    isKnownToWait = false;
}

void ComponentInfo::forgetStarts() {
    _attempts = 1;
    _nextStart = longAgo;
}

void ComponentInfo::takeBackStart() {
    --_attempts;
    _nextStart = longAgo;
}

void ComponentInfo::endedInOrder() {
    if (_attempts > 1) --_attempts;
}

// The Fibonacci number of the attempt.
std::chrono::seconds ComponentInfo::delay() const {
    const double goldenRatio = (1 + std::sqrt(5.0)) / 2;
    return std::chrono::seconds(std::lround(std::pow(goldenRatio, _attempts) / std::sqrt(5.0)));
}

std::chrono::seconds ComponentInfo::probation() const {
    return std::max<std::chrono::seconds>(delay(), std::chrono::minutes(1));
}

} // namespace helper
