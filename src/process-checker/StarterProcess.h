#pragma once

#include "common/logging/ILogger.h"
#include "windows.h"

namespace solvane::processchecker {

// The launcher that brought the process checker is of the same program as the main process, and what still
// runs of that is ended before the first start. So it gets the time to end by itself: 50 seconds, then it is
// ended all the same. 0 is nobody.
void waitForStarterProcess(DWORD processId, common::ILogger& logger);

} // namespace solvane::processchecker
