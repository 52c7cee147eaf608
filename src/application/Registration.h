#pragma once

#include "application/AppHandlerExitCode.h"
#include "common/logging/ILogger.h"
#include "common/params/IParams.h"

namespace common {

// For a launcher: makes the process checker a Windows service. When the user declines, or it fails, the
// process checker runs as a child process of the user, and the parameter "UserMode" says so.
AppHandlerExitCode registerApplication(IParams& params, ILogger& logger);

} // namespace common
