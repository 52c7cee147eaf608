#pragma once

#include <functional>

#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"

namespace solvane::service {

// A technician who sends a password may be guessing, crash this process after each guess, and know another
// one that is right. So each waits for its turn, longer with every wrong one. Only time forgives these, one
// after the other.
class Guesses {
public:
    // Both must outlive the object.
    Guesses(common::IParams& params, common::ITaskQueue& queue) : _params(params), _queue(queue) {}

    // In the place of one that still waits: after a mistyped password comes another.
    void take(std::function<void()> guess);
    bool isOneWaiting() const { return _next != nullptr; }
    // The last one was right, which says nothing of the others. Nor does a start without any.
    void forgive();

private:
    common::IParams& _params;
    common::ITaskQueue& _queue;
    std::function<void()> _next;
    bool _isTaken = false;
};

} // namespace solvane::service
