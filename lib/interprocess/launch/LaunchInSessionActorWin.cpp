#include "interprocess/launch/LaunchInSessionActorWin.h"

#include <map>
#include <utility>

#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "system/ApplicationLauncher.h"
#include "system/HelperParams.h"
#include "system/ProcessState.h"
#include "text/Text.h"

namespace interprocess {
namespace {

using common::wts::noProcess;
using common::wts::noSession;
using helper::ApplicationType;

} // namespace

LaunchInSessionActorWin::LaunchInSessionActorWin(ApplicationType type,
                                                 std::unique_ptr<common::ITaskQueue> queue,
                                                 common::ILogger& logger, common::IParams& params,
                                                 Account account, DWORD sessionId)
    : AbstractLaunchActor(type, std::move(queue), logger),
      _params(params),
      _account(account),
      _pace(type),
      _sessionId(sessionId) {
    logger.info("run as user, app: '%s'", kind());
    _changes = common::events::subscribeTo<common::events::LogonSessionChangeEvent>(
        [this](const auto& event) { handleSessionChangeEvent(event.change); });
}

LaunchInSessionActorWin::~LaunchInSessionActorWin() {
    if (_sessionId != noSession) terminate();
}

std::string LaunchInSessionActorWin::name() const {
    return _sessionId == noSession ? std::string() : kind() + ("-" + std::to_string(_sessionId));
}

bool LaunchInSessionActorWin::isDesktopReady(DWORD sessionId) {
    if (!_isDesktopActive || _isClosing) return false;
    if (common::wts::HasDesktop(sessionId)) {
        _isWaitingLogged = false;
        return true;
    }
    if (!std::exchange(_isWaitingLogged, true)) {
        logger().debug("User desktop is not active yet, waiting....");
    }
    return false;
}

bool LaunchInSessionActorWin::launch(DWORD sessionId) {
    _sessionId = sessionId;
    if (!_pace.isRestartDue() || !isDesktopReady(sessionId)) return false;
    logger().info("Launch application: '%s' in session: %d", kind(), static_cast<int>(sessionId));
    const auto inSession =
        _account == Account::System ? helper::LaunchMode::SessionSystem : helper::LaunchMode::SessionUser;
    const auto mode = helper::HelperParams(_params).isService() ? inSession : helper::LaunchMode::Child;
    common::wts::StartedProcess started;
    if (!helper::sendRequestLaunchApplication(sessionId, applicationType(), buildArguments(), mode,
                                              started)) {
        // A virus scanner may hold the program for some seconds.
        logger().error("unable to launch app ('%s') at: '%d', error %u. It is tried again.", kind(),
                       static_cast<int>(sessionId), GetLastError());
        _pace.delayNextStart();
        return false;
    }
    _pace.forgetStarts();
    // Windows that crash at each start must not keep the computer busy.
    _pace.delayNextStart();
    _process = started.processId;
    if (started.sessionId != sessionId) {
        logger().warning(
            "Process started in a different session. Expected SessionId: %d, Actual SessionId: %d",
            static_cast<int>(sessionId), static_cast<int>(started.sessionId));
        _sessionId = started.sessionId;
    }
    logger().info("app ('%s') launched at: '%d'", kind(), static_cast<int>(_sessionId));
    return true;
}

bool LaunchInSessionActorWin::isRunning() const {
    return common::util::isProcessRunning(_process) == common::util::ProcessState::Running;
}

void LaunchInSessionActorWin::terminate() {
    logger().info("Killing application: '%s' in session: %d", kind(), static_cast<int>(_sessionId));
    helper::sendRequestKillApplication(applicationType());
}

void LaunchInSessionActorWin::handleSessionChangeEvent(Change change) {
    logger().debug("handleSessionChangeEvent: %s", toString(change));
    // The program is launched in the next session, too.
    if (change == Change::ChangeSession) return;
    // The shutdown may be called off, and then all is as before.
    _isClosing = change == Change::PrepareToShutdown;
    if (_isClosing || change == Change::ShutdownCancelled) return;
    _isDesktopActive = change == Change::Unlocked || change == Change::SignedIn;
}

// A user can read the command line of their own windows. With the session's number, the computer's next user
// could take the customer's place in the session.
std::vector<std::wstring> LaunchInSessionActorWin::buildArguments() const {
    const auto type = applicationType();
    std::map<std::string, std::string> options{{"ProcessAddress", kind()}};
    options["MinimumFrameTime"] = _params.getValue(param::MinimumFrameTime, "30");
    const param::Parameter* const told[] = {&param::HostId,           &param::InstallationId, &param::Lang,
                                            &param::LogLevel,         &param::MonitoringUrl,  &param::Offline,
                                            &param::SelectedMonitorId};
    for (const auto* const parameter : told) {
        const auto argument = common::CommandLineParams::argumentFor(*parameter, _params);
        if (!argument.empty()) options[parameter->name] = argument;
    }
    if (type == ApplicationType::UnattendedUi || type == ApplicationType::CustomerAttendedAppUi) {
        options.erase("MinimumFrameTime");
    } else {
        options["DrawMouseCursor"] = _params.getBool(param::DrawMouseCursor, false) ? "1" : "0";
    }
    std::vector<std::wstring> arguments;
    for (const auto& [key, value] : options) {
        arguments.push_back(L"-" + text::toWide(key));
        arguments.push_back(text::toWide(value));
    }
    return arguments;
}

} // namespace interprocess
