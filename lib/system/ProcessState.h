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

} // namespace common::util
