#include "platform/media/program/Sending.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace {

// How long an unchanged picture is still checked. After this time, a browser that does not answer has closed
// the connection.
constexpr auto longestCare = 30s;

// The time for the browser's report: it is sent up to 250 ms later, and needs some time on the way.
constexpr auto longestAnswer = 350ms;

// After a normal loss, later packets still arrive. When nothing arrives for longer than this, the line was
// down.
constexpr auto shortestGap = 700ms;

// A browser that has received nothing for 3 s asks for a whole picture, in case it has missed something. If
// it has, it asks again within 3 s while pictures arrive. It can also ask after a loss, and only the next
// request then gets an answer.
constexpr auto shortestRest = 2500ms, longestDoubt = 3500ms;

// A picture with so few bytes adds almost nothing to the last one.
constexpr std::size_t nothingNew = 200;

} // namespace

Sending::Sending(int repeatsPerSecond, std::function<void()> refresh, std::function<Clock::time_point()> now)
    : _repeatInterval(1000 / std::clamp(repeatsPerSecond, 1, 30)),
      _refresh(std::move(refresh)),
      _now(std::move(now)) {}

void Sending::begin() {
    const Lock lock(_mutex);
    _looks = 0;
    _lastLook = _now();
    _isEncoded = false;
    ++_number;
}

std::optional<Sending::Clock::time_point> Sending::nextLook() const {
    const Lock lock(_mutex);
    const bool isDone = _isEncoded && _isSharp && !_line.isSomethingUnderWay() && _now() >= _doubtEnd;
    if (isDone || _looks * _repeatInterval >= longestCare) return {};
    return _lastLook + _repeatInterval;
}

bool Sending::isNeededAgain() {
    const Lock lock(_mutex);
    const auto now = _lastLook = _now();
    const bool isDoubtful = now < _doubtEnd;
    _looks = isDoubtful ? 0 : _looks + 1;
    if (_isEncoded && _isSharp && _line.silence(now) < longestAnswer && !isDoubtful) return false;
    ++_number;
    return true;
}

std::uint16_t Sending::number() const {
    const Lock lock(_mutex);
    return _number;
}

bool Sending::isWhole(bool isRequested, bool isExpensive) {
    const Lock lock(_mutex);
    const auto now = _now();
    const bool isAfterRest = now - std::exchange(_lastEncoding, now) > shortestRest;
    if (std::exchange(_isWholeNeeded, false)) return true;
    if (!isRequested || !isExpensive) return isRequested;
    // Usually the browser has missed nothing, and a whole picture would delay the customer's next changes.
    // The answer to a second request may be lost, too.
    _doubtEnd = now + longestDoubt;
    return !isAfterRest;
}

void Sending::onPart() {
    const Lock lock(_mutex);
    _isPart = true;
}

void Sending::onEncoded(std::uint16_t number, std::size_t bytes) {
    const Lock lock(_mutex);
    const bool isPart = std::exchange(_isPart, false);
    if (isPart) _looks = 0;
    // The encoder has left out the picture, or a newer one was sent meanwhile.
    if (bytes == 0 || number != _number) {
        _isSharp &= bytes < nothingNew;
        return;
    }
    _isEncoded = true;
    // A small change says nothing about the sharpness of the rest.
    if (isPart || bytes >= nothingNew) {
        _isSharp = false;
    } else if (_looks > 0) {
        _isSharp = true;
    }
}

void Sending::onPacketSent(std::int64_t packet) {
    const Lock lock(_mutex);
    _line.onSent(packet, _now());
}

bool Sending::onPacketsArrived(std::int64_t first, std::int64_t last, bool hasLost) {
    {
        const Lock lock(_mutex);
        const auto now = _now();
        const auto arrival = _line.onArrived(first, last, now);
        hasLost |= arrival.hasLost;
        if (hasLost) _doubtEnd = now + longestDoubt;
        if (arrival.silence <= shortestGap) return false;
        // The browser does not always notice a loss. If it does, its last request may be lost, too.
        _isWholeNeeded |= hasLost;
    }
    _refresh();
    return true;
}

void Sending::forgetLine() {
    const Lock lock(_mutex);
    _line = {};
}
