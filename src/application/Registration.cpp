#include "application/Registration.h"

#include <string>

#include "common/params/Parameters.h"
#include "system/ApplicationLauncher.h"
#include "system/ProcessMutex.h"
#include "system/ServiceRegistration.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "windows.h"
#include "wingdi.h"

namespace common {
namespace {

// A customer who starts the client again looks for its chat, which may be minimised.
void showWindows() {
    EnumWindows(
        [](HWND window, LPARAM) -> BOOL {
            DWORD process = 0;
            if (GetWindowThreadProcessId(window, &process) &&
                wts::GetProcessImagePath(process).filename().wstring() ==
                    helper::GetExecutableName(helper::ApplicationType::AttendedUi))
                SwitchToThisWindow(window, TRUE);
            return TRUE;
        },
        0);
}

bool isRunning(const IParams& params, ProcessMutex::Mode mode) {
    // An agent's installation may replace one that runs.
    if (params.getInt(param::ApplicationType, 0) != static_cast<int>(helper::ApplicationType::Attended))
        return false;
    const auto isHeld = [&](const std::string& name) { return ProcessMutex(name, mode).isHeldElsewhere(); };
    // A session that begins with a PIN gets its id later.
    return (params.hasValue(param::InstallationId) && isHeld(params.getValue(param::InstallationId))) ||
           (params.hasValue(param::SessionId) &&
            isHeld(ProcessMutex::nameOfSession(params.getValue(param::SessionId))));
}

AppHandlerExitCode registerService(const IParams& params, ILogger& logger) {
    logger.info("Register service.");
    // A user could have replaced the program, and it is about to get an administrator's rights.
    if (!helper::verifyApplicationCert(helper::ApplicationType::ProcessChecker))
        return AppHandlerExitCode::UnknownErrorOccurred;
    switch (util::runProcessCheckerToRegisterItselfAsService(params)) {
        case ERROR_SUCCESS:
            return AppHandlerExitCode::Success;
        case ERROR_ALREADY_EXISTS:
            return AppHandlerExitCode::ProcessIsAlreadyRunning;
        case ERROR_CANCELLED:
            return AppHandlerExitCode::UACDeclined;
        default:
            return isRunning(params, ProcessMutex::AsService) ? AppHandlerExitCode::ProcessIsAlreadyRunning
                                                              : AppHandlerExitCode::UnknownErrorOccurred;
    }
}

AppHandlerExitCode registerProcess(IParams& params, ILogger& logger) {
    logger.info("Register process.");
    params.setBool(param::UserMode, true);
    common::wts::StartedProcess started;
    const bool launched = helper::sendRequestLaunchApplication(
        WTSGetActiveConsoleSessionId(), helper::ApplicationType::ProcessChecker,
        {L"-ApplicationType", std::to_wstring(params.getInt(param::ApplicationType, 0)), L"-starterpid",
         std::to_wstring(GetCurrentProcessId())},
        helper::LaunchMode::Child, started);
    return launched ? AppHandlerExitCode::Success : AppHandlerExitCode::UnknownErrorOccurred;
}

} // namespace

AppHandlerExitCode registerApplication(IParams& params, ILogger& logger) {
    logger.info("Register application.");
    // After a second click, the customer gets no second client and no second prompt. With "starterpid", a
    // running client asks to become a service.
    if (!params.hasValue(param::starterpid) &&
        (isRunning(params, ProcessMutex::InUserMode) || isRunning(params, ProcessMutex::AsService))) {
        logger.info("Process is already running, no need to start a new one.");
        showWindows();
        return AppHandlerExitCode::ProcessIsAlreadyRunning;
    }
    if (params.getBool(param::regsvc, false) || params.getBool(param::Service, false)) {
        params.removeValue(param::regsvc);
        const auto code = registerService(params, logger);
        if (code == AppHandlerExitCode::Success) {
            params.removeValue(param::UserMode);
            return code;
        }
        if (code == AppHandlerExitCode::ProcessIsAlreadyRunning) {
            logger.info("Process is already running, no need to start a new one.");
            return code;
        }
        logger.error("Couldn't register service, error: %s", toString(code));
        // The client runs in user mode already, since an earlier attempt failed.
        if (params.getBool(param::UserMode, false)) return code;
    }
    logger.info("Start applet in user mode");
    return registerProcess(params, logger);
}

} // namespace common
