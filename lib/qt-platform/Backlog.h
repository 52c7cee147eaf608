#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>

// What has been read for the main thread, until that has dealt with it. Who finds it long reads no further,
// and so the sender waits too: nobody fills the memory by sending faster than he is heard. It is never longer
// than the main thread is busy for a moment, so one who sends at an honest pace does not notice it.
class Backlog : public std::enable_shared_from_this<Backlog> {
public:
    // Takes up room until the last copy has gone.
    using Place = std::shared_ptr<void>;

    // For readers that can't wait: called, from any thread, when there is room again.
    explicit Backlog(std::function<void()> onRoom = {}) : _onRoom(std::move(onRoom)) {}

    // None when there is no room yet, after a short wait for it. What is longer than all room gets in alone.
    // There is none either while too much is unread behind the main thread, see below.
    Place enter(std::size_t bytes);

    // The same for a reader that asks first, and can't wait.
    bool isFull() const;
    Place add(std::size_t bytes);

    // Nobody listens any more, and nobody waits.
    void end();
    bool hasEnded() const;

private:
    Place take(std::size_t bytes);
    void leave(std::size_t bytes);

    const std::function<void()> _onRoom;
    mutable std::mutex _mutex;
    std::condition_variable _hasLeft;
    std::size_t _bytes = 0;
    bool _hasEnded = false;
};

// What the main thread has heard and nobody has dealt with yet: one of the client's other processes has not
// read it, or it waits for something before it.
class UnreadBytes {
public:
    UnreadBytes() = default;
    ~UnreadBytes() { set(0); }
    UnreadBytes(const UnreadBytes&) = delete;
    UnreadBytes& operator=(const UnreadBytes&) = delete;

    void set(std::int64_t bytes);

private:
    std::int64_t _bytes = 0;
};
