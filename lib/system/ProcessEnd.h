#pragma once

#include <functional>

#include "common/ScopedHandle.h"
#include "common/tasks/IMainLoop.h"
#include "system/SessionProcesses.h"

namespace common::util {

// Wakes the main loop when a process ends. It watches one at a time.
class ProcessEnd {
public:
    ProcessEnd(IMainLoop& loop, std::function<void()> onEnd);

    // The process that counts from now on. False when its end will not be told, since it may be over.
    bool follow(DWORD processId);
    // Costs next to nothing, unlike a look at a process that has to be found first.
    bool isRunning(DWORD processId) const;

private:
    IMainLoop& _loop;
    const std::function<void()> _onEnd;
    DWORD _processId = wts::noProcess;
    ScopedHandle _process;
    IMainLoop::Watch _watch;
};

} // namespace common::util
