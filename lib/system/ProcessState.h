#pragma once

#include "windows.h"

namespace common::util {

enum class ProcessState {
    // Also when the exit code is unknown.
    ExitedWithError,
    Running,
    ExitedNormally,
    NotFound,
};

// 0xFFFFFFFF stands for no process.
ProcessState isProcessRunning(DWORD processId);
// Whether a debugger is connected to the process, and may have stopped it.
bool isDebugged(DWORD processId);

// Returns the exit code, or -1 when the process has not ended in time.
int waitForProcessExitCodeWithTimeout(HANDLE process, DWORD timeoutMs);

} // namespace common::util
