#include "system/ApplicationBundle.h"

#include <utility>

#include "common/params/Parameters.h"
#include "system/ClientProcess.h"
#include "system/ProcessState.h"
#include "system/Sessions.h"

namespace helper {
namespace {

using common::wts::noProcess;
using common::wts::noSession;
using RdpMode = HelperParams::RdpMode;

bool endedNormally(const ComponentInfo& component) {
    return common::util::isProcessRunning(component.processId) == common::util::ProcessState::ExitedNormally;
}

long long inMilliseconds(std::chrono::nanoseconds time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
}

} // namespace

ApplicationBundle::ApplicationBundle(common::IParams& params, ApplicationType mainType,
                                     common::ITaskQueue& queue)
    : _main(mainType),
      _ui(uiOf(mainType)),
      _params(params),
      _startingSessionId(_params.getWtsStartingSessionId()),
      _companyId(params.getValue(param::CompanyId)),
      _logger("ApplicationBundle"),
      _queue(queue),
      _self(std::make_shared<ApplicationBundle*>(this)) {
    rememberStartingSession();
    _activeSessionId = activeSessionId();
    _logger.info("Active session id: %u", _activeSessionId);
}

void ApplicationBundle::rememberStartingSession() {
    DWORD own = 0;
    if (ProcessIdToSessionId(GetCurrentProcessId(), &own) && _params.getWtsStartingUsername().empty()) {
        _params.setWtsStartingSessionId(own);
        _startingSessionId = _params.getWtsStartingSessionId();
        _params.setWtsStartingUsername(common::wts::GetSessionDomainAndUserName(own));
    }
    // The remote session may have ended while this process did not run, and another user's session may have
    // its number now. A service runs in a session of its own.
    const auto user = common::wts::GetSessionDomainAndUserName(_startingSessionId);
    const bool isRemote =
        _params.getWtsRdpMode() == RdpMode::RemoteDesktop ||
        (common::wts::IsRdpSession(_startingSessionId) && user == _params.getWtsStartingUsername());
    // An agent belongs to the computer, and not to the user who has installed it.
    _params.setWtsRdpMode(isRemote && _main.type == ApplicationType::Attended ? RdpMode::RemoteDesktop
                                                                              : RdpMode::Console);
}

DWORD ApplicationBundle::activeSessionId() {
    return _params.isService() ? _params.findSession() : _activeSessionId;
}

bool ApplicationBundle::followUser() {
    if (!_params.isService()) return true;
    const auto session = activeSessionId();
    if (session == noSession) {
        // Another user has signed in at the logon screen.
        if (_params.isSomebodyElses(common::wts::GetSessionDomainAndUserName(_activeSessionId))) {
            killUiComponent();
            killMainComponent();
            _activeSessionId = noSession;
        }
        return false;
    }
    if (session == _activeSessionId) return true;
    killUiComponent();
    _activeSessionId = session;
    return true;
}

bool ApplicationBundle::mustWait(ComponentInfo& component) {
    if (component.isRestartDue()) return false;
    if (!std::exchange(component.isKnownToWait, true)) {
        _logger.info("%s has been started too often, it waits for %lld ms", toString(component.type),
                     inMilliseconds(component.nextStart() - ComponentInfo::Clock::now()));
    }
    return true;
}

bool ApplicationBundle::launch(ComponentInfo& component, DWORD sessionId,
                               const std::vector<std::wstring>& arguments) {
    const auto inSession = &component == &_main ? LaunchMode::SessionSystem : LaunchMode::SessionUser;
    common::wts::StartedProcess started;
    SetLastError(ERROR_SUCCESS);
    if (!sendRequestLaunchApplication(sessionId, component.type, arguments,
                                      _params.isService() ? inSession : LaunchMode::Child, started)) {
        _launchError = GetLastError();
        return false;
    }
    component.processId = started.processId;
    setServedSession(started.sessionId);
    rewardLater(component);
    return true;
}

void ApplicationBundle::rewardLater(ComponentInfo& component) {
    _queue.push(
        [self = std::weak_ptr(_self), &component, process = component.processId] {
            if (self.expired() || component.processId != process) return;
            if (common::util::isProcessRunning(process) == common::util::ProcessState::Running)
                component.forgetStarts();
        },
        inMilliseconds(component.probation()));
}

// A start fails in a session that ends or is empty. That is no crash of the component.
void ApplicationBundle::onLaunchFailed(ComponentInfo& component) {
    if (_launchError == ERROR_SHUTDOWN_IN_PROGRESS || _launchError == ERROR_NO_SUCH_LOGON_SESSION)
        return component.takeBackStart();
    _logger.error("%s can't be started, error %u. It is tried again.", toString(component.type),
                  _launchError);
}

void ApplicationBundle::forgetStarts() {
    _main.forgetStarts();
    _ui.forgetStarts();
}

void ApplicationBundle::startMainComponent(const std::vector<std::wstring>& arguments) {
    if (std::exchange(_main.hasBeenConnected, false) && endedNormally(_main)) _main.endedInOrder();
    // At the first start, this ends processes that an earlier process checker has left.
    if (!endedNormally(_main)) killMainComponent();
    // It may have ended because another user has signed in. In the former session, it would refuse that
    // user's windows.
    if (mustWait(_main) || !followUser()) return;
    _main.delayNextStart();
    launch(_main, _activeSessionId, arguments);
    if (_main.processId != noProcess) return;
    _logger.warning("Could not start main component. Try to start this on the starting sessionId: %u",
                    _startingSessionId);
    if (launch(_main, _startingSessionId, arguments)) {
        _logger.info("Started main component on starting sessionId");
    } else {
        _logger.error("Could not start main component on starting sessionId either.");
        onLaunchFailed(_main);
    }
}

bool ApplicationBundle::startUiComponent() {
    _logger.trace("helper::ApplicationBundle::startUiComponent");
    // The main process waits for its own user at the logon screen, where another user may sign in.
    if (_params.isService() && _params.getWtsRdpMode() == RdpMode::RemoteDesktop &&
        common::wts::GetSessionDomainAndUserName(_activeSessionId) != _params.getWtsStartingUsername()) {
        return false;
    }
    if (mustWait(_ui)) return false;
    _ui.delayNextStart();
    if (!endedNormally(_ui)) killUiComponent();

    if (launch(_ui, _activeSessionId, {})) return true;
    if (_ui.processId != noProcess) return false;
    // A logon screen has no windows. Started in the session of a user who has left, they would stay there,
    // and the next user would have none.
    if (_params.isService() && _activeSessionId != noSession) {
        onLaunchFailed(_ui);
        return false;
    }
    _logger.error("Could not start UI component. Try to start this on the starting sessionId: %u",
                  _startingSessionId);
    if (launch(_ui, _startingSessionId, {})) {
        _logger.info("Started UI component on starting sessionId");
        return true;
    }
    _logger.error("Could not start UI component on starting sessionId either.");
    onLaunchFailed(_ui);
    return false;
}

void ApplicationBundle::killMainComponent() {
    sendRequestKillApplication(_main.type);
    if (!_companyId.empty() && _main.type == ApplicationType::Unattended) {
        _logger.info("Looking for other running processes");
        common::Logger("helper::HelperClient::killApplicationByCompanyId")
            .info("Kill all application(%s) for companyId: %s", toString(_main.type), _companyId.c_str());
        common::wts::KillProcessByNameUnderCompanyId(GetExecutableName(_main.type), _companyId);
    }
    _main.processId = noProcess;
}

void ApplicationBundle::killUiComponent() {
    _logger.trace("helper::ApplicationBundle::killUiComponent");
    sendRequestKillApplication(_ui.type);
    _ui.processId = noProcess;
}

bool ApplicationBundle::isMainComponent(const std::string& name) {
    _logger.trace("isMainComponent:%s vs %s", name.c_str(), toString(_main.type));
    return name == toString(_main.type);
}

void ApplicationBundle::onIpcStateChanged(const std::string& name, bool connected) {
    auto* const component = isMainComponent(name) ? &_main : name == toString(_ui.type) ? &_ui : nullptr;
    if (!component) {
        _logger.warning("IPC state changed from unknown component: %s", name.c_str());
        return;
    }
    if (component->isConnected == connected) {
        _logger.warning(
            "IPC state did not change, but state change event arrived for component: %s, previous and new "
            "state: %s",
            name.c_str(), connected ? "Connected" : "Disconnected");
    }
    component->isConnected = connected;
    component->hasBeenConnected |= connected;
}

} // namespace helper
