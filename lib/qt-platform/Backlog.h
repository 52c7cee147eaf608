#pragma once

#include <condition_variable>
#include <cstddef>
#include <memory>
#include <mutex>

// Counts the bytes that were received for the main thread and not handled yet. When they are too many, the
// receiving thread stops reading, which slows the sender down.
class Backlog : public std::enable_shared_from_this<Backlog> {
public:
    // Holds room in the backlog until the last copy is destroyed.
    using Place = std::shared_ptr<void>;

    // Waits a short time for room. Returns null when there is still none. A message longer than the whole
    // room gets in when the backlog is empty.
    Place enter(std::size_t bytes);

    // Nothing is handled any more, so a waiting thread goes on.
    void end();
    bool hasEnded() const;

private:
    void leave(std::size_t bytes);

    mutable std::mutex _mutex;
    std::condition_variable _hasLeft;
    std::size_t _bytes = 0;
    bool _hasEnded = false;
};
