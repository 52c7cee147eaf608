#pragma once

#include <functional>

#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"

namespace solvane::service {

// Makes a technician who guesses passwords wait: each wrong password doubles the pause before the next one.
// The number of wrong ones outlives the process, since the technician can make it crash. Only time lowers it.
class Guesses {
public:
    // Both must outlive the object.
    Guesses(common::IParams& params, common::ITaskQueue& queue) : _params(params), _queue(queue) {}

    // Replaces a password that still waits: the technician may have mistyped it.
    void take(std::function<void()> guess);
    bool isOneWaiting() const { return _next != nullptr; }
    // The last password was right, so it does not count. The wrong ones before it still do.
    void forgive();

private:
    common::IParams& _params;
    common::ITaskQueue& _queue;
    std::function<void()> _next;
    bool _isTaken = false;
};

} // namespace solvane::service
