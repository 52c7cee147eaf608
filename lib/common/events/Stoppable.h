#pragma once

#include <atomic>

namespace common {

// Lets an owner run its shutdown once, whoever asks for it first and on whichever thread.
class Stoppable {
public:
    virtual ~Stoppable() = default;

    // True only for the call that stopped it.
    virtual bool stop() { return !_stopped.exchange(true); }
    virtual bool isStopped() const { return _stopped; }

private:
    std::atomic<bool> _stopped = false;
};

} // namespace common
