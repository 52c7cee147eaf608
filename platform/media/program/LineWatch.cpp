#include "platform/media/program/LineWatch.h"

void LineWatch::onSent(std::int64_t packet, Time now) {
    _lastSent = packet;
    if (isSomethingUnderWay()) return;
    _waitsSince = now;
    _expected = packet;
}

LineWatch::Arrival LineWatch::onArrived(std::int64_t first, std::int64_t last, Time now) {
    const Arrival arrival{silence(now), first > _expected};
    _waitsSince = last < _lastSent ? now : Time{};
    _expected = last + 1;
    return arrival;
}

std::chrono::nanoseconds LineWatch::silence(Time now) const {
    return isSomethingUnderWay() ? now - _waitsSince : std::chrono::nanoseconds(0);
}
