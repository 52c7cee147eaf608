#pragma once

#include "windows.h"

namespace common::util {

enum class ProcessState {
    // Or its exit code is not known.
    ExitedWithError,
    Running,
    ExitedNormally,
    NotFound,
};

// 0xFFFFFFFF stands for no process.
ProcessState isProcessRunning(DWORD processId);
// Somebody looks at it in a debugger, and may have stopped it there.
bool isDebugged(DWORD processId);

// Its exit code; -1 when it has not ended by then.
int waitForProcessExitCodeWithTimeout(HANDLE process, DWORD timeoutMs);

} // namespace common::util
