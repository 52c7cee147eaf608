#pragma once

#include <functional>
#include <memory>

#include "common/tasks/ITaskQueue.h"
#include "windef.h"

namespace solvane::service {

// Without the process checker nobody would end this process when it hangs, whatever the customer wants. So it
// hears when that one ends; and if it hangs just then, it ends at once.
class ProcessCheckerWatch {
public:
    // The queue must outlive the object. An id of 0 stands for no process checker.
    ProcessCheckerWatch(DWORD processId, common::ITaskQueue& queue, std::function<void()> onEnd);
    ~ProcessCheckerWatch() { stop(); }
    ProcessCheckerWatch(const ProcessCheckerWatch&) = delete;
    ProcessCheckerWatch& operator=(const ProcessCheckerWatch&) = delete;

    void stop();

private:
    struct Shared;

    const std::shared_ptr<Shared> _shared;
};

} // namespace solvane::service
