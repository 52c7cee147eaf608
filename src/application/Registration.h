#pragma once

#include "application/AppHandlerExitCode.h"
#include "common/logging/ILogger.h"
#include "common/params/IParams.h"
#include "system/ProcessMutex.h"

namespace common {

// What a main process does that was started by a launcher: it makes the process checker, and through it the
// client, a Windows service. Where that is declined or fails, the process checker runs as a plain child of
// the user, and the parameter "UserMode" remembers it.
class Registration {
public:
    Registration(IParams& params, ILogger& logger);

    AppHandlerExitCode registerApplication();
    // The service itself is removed by the process checker, the files by the clean-up.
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
