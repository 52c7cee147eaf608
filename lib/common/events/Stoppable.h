#pragma once

#include <atomic>

namespace common {

// Lets its owner end once, when several threads ask for that.
class Stoppable {
public:
    virtual ~Stoppable() = default;

    // Returns true only for the first call.
    virtual bool stop() { return !_stopped.exchange(true); }
    virtual bool isStopped() const { return _stopped; }

private:
    std::atomic<bool> _stopped = false;
};

} // namespace common
