#pragma once

#include "common/logging/ILogger.h"
#include "windows.h"

namespace solvane::processchecker {

// Gives the launcher that has started the process checker 50 seconds to end by itself, since all processes of
// its program are ended before the main process starts. 0 is no process.
void waitForStarterProcess(DWORD processId, common::ILogger& logger);

} // namespace solvane::processchecker
