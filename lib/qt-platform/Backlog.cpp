#include "qt-platform/Backlog.h"

#include <atomic>
#include <chrono>
#include <utility>

namespace {

constexpr std::size_t mostBytes = 1 << 20;
// What the shortest message takes on its way.
constexpr std::size_t leastSize = 1024;
constexpr auto longestWait = std::chrono::milliseconds(10);

// By all of them together.
constexpr std::int64_t mostUnreadBytes = 16 << 20;
std::atomic<std::int64_t> unreadBytes = 0;

} // namespace

Backlog::Place Backlog::enter(std::size_t bytes) {
    std::unique_lock lock(_mutex);
    const auto hasRoom = [&] {
        return (_bytes == 0 || _bytes + leastSize + bytes <= mostBytes) && unreadBytes <= mostUnreadBytes;
    };
    _hasLeft.wait_for(lock, longestWait, [&] { return hasRoom() || _hasEnded; });
    return hasRoom() ? take(bytes) : nullptr;
}

bool Backlog::isFull() const {
    const std::lock_guard lock(_mutex);
    return _bytes > mostBytes;
}

Backlog::Place Backlog::add(std::size_t bytes) {
    const std::lock_guard lock(_mutex);
    return take(bytes);
}

Backlog::Place Backlog::take(std::size_t bytes) {
    bytes += leastSize;
    _bytes += bytes;
    return {this, [self = shared_from_this(), bytes](void*) { self->leave(bytes); }};
}

void Backlog::leave(std::size_t bytes) {
    {
        const std::lock_guard lock(_mutex);
        const bool wasFull = _bytes > mostBytes;
        _bytes -= bytes;
        if (wasFull && _bytes <= mostBytes && _onRoom && !_hasEnded) _onRoom();
    }
    _hasLeft.notify_one();
}

void Backlog::end() {
    {
        const std::lock_guard lock(_mutex);
        _hasEnded = true;
    }
    _hasLeft.notify_one();
}

bool Backlog::hasEnded() const {
    const std::lock_guard lock(_mutex);
    return _hasEnded;
}

void UnreadBytes::set(std::int64_t bytes) {
    unreadBytes += bytes - std::exchange(_bytes, bytes);
}
