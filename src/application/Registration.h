#pragma once

#include "application/AppHandlerExitCode.h"
#include "common/logging/ILogger.h"
#include "common/params/IParams.h"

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
    enum Mode { InUserMode = 0, AsService = 1 };

    bool isServiceMode() const;
    AppHandlerExitCode registerService();
    AppHandlerExitCode registerProcess();
    bool isRunning(Mode mode) const;

    IParams& _params;
    ILogger& _logger;
};

} // namespace common
