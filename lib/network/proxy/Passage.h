#pragma once

#include <atomic>
#include <cstdint>

namespace network {

// How those get to the servers who have a door of the relay to themselves.
struct Passage {
    // Whether the latest of them goes through it. Some servers are reached without a proxy.
    std::atomic<bool> isUsed = false;
    // What has gone on to the servers.
    std::atomic<std::int64_t> bytes = 0;
};

} // namespace network
