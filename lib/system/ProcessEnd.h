#pragma once

#include <functional>

#include "common/ScopedHandle.h"
#include "common/tasks/IMainLoop.h"
#include "system/SessionProcesses.h"

namespace common::util {

// Calls a function on the main loop when a process ends. Watches one process at a time.
class ProcessEnd {
public:
    ProcessEnd(IMainLoop& loop, std::function<void()> onEnd);

    // Watches this process from now on. Returns false when it may be over, and its end will not be reported.
    bool follow(DWORD processId);
    // Costs little, unlike a search for the process.
    bool isRunning(DWORD processId) const;

private:
    IMainLoop& _loop;
    const std::function<void()> _onEnd;
    DWORD _processId = wts::noProcess;
    ScopedHandle _process;
    IMainLoop::Watch _watch;
};

} // namespace common::util
