/*
 * Reserves room for received messages: enter() adds to a sum under the mutex, and destroying the
 * last copy of the place it returned subtracts the same amount.
 */
#include "qt-platform/Backlog.h"

#include <chrono>

namespace {

constexpr std::size_t mostBytes = 1 << 20;
// Counted for each message in addition to its size.
constexpr std::size_t leastSize = 1024;
constexpr auto longestWait = std::chrono::milliseconds(10);

} // namespace

Backlog::Place Backlog::enter(std::size_t bytes) {
    // An empty message counts 1024 bytes, so at most 1024 of them fit into the 1,048,576.
    bytes += leastSize;
    std::unique_lock lock(_mutex);
    const auto hasRoom = [&] { return _bytes == 0 || _bytes + bytes <= mostBytes; };
    _hasLeft.wait_for(lock, longestWait, [&] { return hasRoom() || _hasEnded; });
    if (!hasRoom()) return nullptr;
    _bytes += bytes;
    // The deleter shares ownership of the backlog, so a place may outlive the other owners.
    return {this, [self = shared_from_this(), bytes](void*) { self->leave(bytes); }};
}

void Backlog::leave(std::size_t bytes) {
    {
        const std::lock_guard lock(_mutex);
        _bytes -= bytes;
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
