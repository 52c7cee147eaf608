#include "application/Registration.h"

#include <string>

#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/ApplicationLauncher.h"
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

} // namespace

Registration::Registration(IParams& params, ILogger& logger) : _params(params), _logger(logger) {}

AppHandlerExitCode Registration::registerApplication() {
    _logger.info("Register application.");
    // After a second click, the customer gets no second client and no second prompt. With "starterpid", a
    // running client asks to become a service.
    if (!_params.hasValue(param::starterpid) &&
        (isRunning(ProcessMutex::InUserMode) || isRunning(ProcessMutex::AsService))) {
        _logger.info("Process is already running, no need to start a new one.");
        showWindows();
        return AppHandlerExitCode::ProcessIsAlreadyRunning;
    }
    if (isServiceMode()) {
        _params.removeValue(param::regsvc);
        const auto code = registerService();
        if (code == AppHandlerExitCode::Success) {
            _params.removeValue(param::UserMode);
            return code;
        }
        if (code == AppHandlerExitCode::ProcessIsAlreadyRunning) {
            _logger.info("Process is already running, no need to start a new one.");
            return code;
        }
        _logger.error("Couldn't register service, error: %s", toString(code));
        // The client runs in user mode already, since an earlier attempt failed.
        if (_params.getBool(param::UserMode, false)) return code;
    }
    _logger.info("Start applet in user mode");
    return registerProcess();
}

AppHandlerExitCode Registration::unregisterApplication() {
    _logger.info("Unregister application.");
    return AppHandlerExitCode::Success;
}

bool Registration::isServiceMode() const {
    return _params.getBool(param::regsvc, false) || _params.getBool(param::Service, false);
}

AppHandlerExitCode Registration::registerService() {
    _logger.info("Register service.");
    // A user could have replaced the program, and it is about to get an administrator's rights.
    if (!helper::verifyApplicationCert(helper::ApplicationType::ProcessChecker))
        return AppHandlerExitCode::UnknownErrorOccurred;
    switch (util::runProcessCheckerToRegisterItselfAsService(_params)) {
        case ERROR_SUCCESS:
            return AppHandlerExitCode::Success;
        case ERROR_ALREADY_EXISTS:
            return AppHandlerExitCode::ProcessIsAlreadyRunning;
        case ERROR_CANCELLED:
            return AppHandlerExitCode::UACDeclined;
        default:
            return isRunning(ProcessMutex::AsService) ? AppHandlerExitCode::ProcessIsAlreadyRunning
                                                      : AppHandlerExitCode::UnknownErrorOccurred;
    }
}

bool Registration::isRunning(ProcessMutex::Mode mode) const {
    // An agent's installation may replace one that runs.
    if (_params.getInt(param::ApplicationType, 0) != static_cast<int>(helper::ApplicationType::Attended))
        return false;
    const auto isHeld = [&](const std::string& name) { return ProcessMutex(name, mode).isHeldElsewhere(); };
    // A session that begins with a PIN gets its id later.
    return (_params.hasValue(param::InstallationId) && isHeld(_params.getValue(param::InstallationId))) ||
           (_params.hasValue(param::SessionId) &&
            isHeld(ProcessMutex::nameOfSession(_params.getValue(param::SessionId))));
}

AppHandlerExitCode Registration::registerProcess() {
    _logger.info("Register process.");
    _params.setBool(param::UserMode, true);
    common::wts::StartedProcess started;
    const bool launched = helper::sendRequestLaunchApplication(
        WTSGetActiveConsoleSessionId(), helper::ApplicationType::ProcessChecker,
        {L"-ApplicationType", std::to_wstring(_params.getInt(param::ApplicationType, 0)), L"-starterpid",
         std::to_wstring(GetCurrentProcessId())},
        helper::LaunchMode::Child, started);
    return launched ? AppHandlerExitCode::Success : AppHandlerExitCode::UnknownErrorOccurred;
}

} // namespace common
