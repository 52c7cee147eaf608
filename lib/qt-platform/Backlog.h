#pragma once

#include <condition_variable>
#include <cstddef>
#include <memory>
#include <mutex>

// What has been read for the main thread, until that has dealt with it. Who finds it long reads no further,
// and so the sender waits too. It is never longer than the main thread is busy for a moment.
class Backlog : public std::enable_shared_from_this<Backlog> {
public:
    // Takes up room until the last copy has gone.
    using Place = std::shared_ptr<void>;

    // None when there is no room yet, after a short wait for it. What is longer than all room gets in alone.
    Place enter(std::size_t bytes);

    // Nobody listens any more, and nobody waits.
    void end();
    bool hasEnded() const;

private:
    void leave(std::size_t bytes);

    mutable std::mutex _mutex;
    std::condition_variable _hasLeft;
    std::size_t _bytes = 0;
    bool _hasEnded = false;
};
