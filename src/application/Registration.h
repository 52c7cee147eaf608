#pragma once

#include "application/AppHandlerExitCode.h"
#include "common/logging/ILogger.h"
#include "common/params/IParams.h"
#include "system/ProcessMutex.h"

namespace common {

// Makes the process checker a Windows service, for a launcher. When the user declines, or it fails, the
// process checker runs as a child process of the user, and the parameter "UserMode" says so.
class Registration {
public:
    Registration(IParams& params, ILogger& logger);

    AppHandlerExitCode registerApplication();
    // The process checker removes the service, and the clean-up removes the files.
    AppHandlerExitCode unregisterApplication();

private:
    bool isServiceMode() const;
    AppHandlerExitCode registerService();
    AppHandlerExitCode registerProcess();
    bool isRunning(ProcessMutex::Mode mode) const;

    IParams& _params;
    ILogger& _logger;
};

} // namespace common
