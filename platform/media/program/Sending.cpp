#include "platform/media/program/Sending.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace {

// For so long a picture that stands still is looked after. By then a browser that does not answer has given
// the connection up.
constexpr auto longestCare = 30s;

// Until the browser has said what has arrived: it does so up to 250 ms later, and the way takes its time.
constexpr auto longestAnswer = 350ms;

// What is lost on a line that is up is followed by something that is not. After a longer silence the line was
// away.
constexpr auto shortestGap = 700ms;

// A browser that has got nothing for 3 s asks for a whole picture, in case that it has missed something. If
// it has, it asks again within 3 s for as long as pictures come. After a loss it may ask, too, and is
// answered only with the next one.
constexpr auto shortestRest = 2500ms, longestDoubt = 3500ms;

// What a picture weighs that adds nothing to the one before, or next to nothing.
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

bool Sending::isWhole(bool isRequested, bool isDear) {
    const Lock lock(_mutex);
    const auto now = _now();
    const bool isAfterRest = now - std::exchange(_lastEncoding, now) > shortestRest;
    if (std::exchange(_isWholeNeeded, false)) return true;
    if (!isRequested || !isDear) return isRequested;
    // Mostly it has missed nothing, and a typed letter would take the time of a page. The answer to a second
    // request may be lost too.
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
    // It was left out, or another one is on its way.
    if (bytes == 0 || number != _number) {
        _isSharp &= bytes < nothingNew;
        return;
    }
    _isEncoded = true;
    // Something small that is new says nothing of the rest.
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
        // The browser does not always know that it has missed something. If it does, what it asked for last
        // may be lost too.
        _isWholeNeeded |= hasLost;
    }
    _refresh();
    return true;
}

void Sending::forgetLine() {
    const Lock lock(_mutex);
    _line = {};
}
