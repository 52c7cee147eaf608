#pragma once

#include <functional>

#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"

namespace solvane::service {

// Whoever sends a password may be guessing, and crash this process after each guess. So each waits for its
// turn, longer with every one since the last that was right.
class Guesses {
public:
    // Both must outlive the object.
    Guesses(common::IParams& params, common::ITaskQueue& queue) : _params(params), _queue(queue) {}

    // In the place of one that still waits: who has mistyped a password sends another.
    void take(std::function<void()> guess);
    bool isOneWaiting() const { return _next != nullptr; }
    void forgetWaiting() { _next = nullptr; }
    // It was right.
    void forgive();

private:
    common::IParams& _params;
    common::ITaskQueue& _queue;
    std::function<void()> _next;
};

} // namespace solvane::service
