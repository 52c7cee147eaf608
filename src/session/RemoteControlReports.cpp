// Handles what the remote control reports to ServiceApplication.

#include "common/params/Parameters.h"
#include "session/ServiceApplication.h"

namespace solvane::service {

using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

// After so many restarts, another one would not help either.
constexpr int uselessRestarts = 10;
constexpr std::int64_t endOfSessionMs = 1000;

} // namespace

void ServiceApplication::addRemoteControlReports() {
    constexpr auto remoteControl = ApplicationType::RemoteControl;
    _messages.on<StartRemoteControlResponse>(
        remoteControl, [this](const StartRemoteControlResponse& response) {
            _logger.info("Start remote control response received. %s", toString(response.res));
        });
    _messages.on<InputFailStateResponse>(remoteControl, [this](const InputFailStateResponse& response) {
        _session.sendInputFail(response.fail);
    });
    _messages.on<MediaAnswer>(
        remoteControl, [this](const MediaAnswer& answer) { _session.sendMediaMessage(answer.message); });
    _messages.on<CustomerControllingAction>(remoteControl, [this](const CustomerControllingAction& action) {
        _session.customerControllingAction(action.inProgress);
    });
    _messages.on<CtrlAltDelRequest>(remoteControl, [this](const CtrlAltDelRequest&) {
        if (!_params.getBool(param::Service, false))
            return _logger.warning("Got CtrlAltDel request while not in service mode!");
        _ctrlAltDel.open();
    });
    _messages.on<ScreenBlankingResult>(remoteControl, [this](const ScreenBlankingResult& result) {
        _session.sendScreenBlankingResult(result.blanked);
    });
    _messages.on<FatalError>(remoteControl, [this](const FatalError& error) { onFatalError(error); });
    _messages.on<DisplayChanged>(remoteControl,
                                 [this](const DisplayChanged& change) { onDisplayChanged(change); });

    // The process checker watches how long this takes.
    const auto forward = [this](const auto& message) {
        _ipcController->sendSync(ApplicationType::ProcessChecker, persistence::json_serialize(message));
    };
    _messages.on<MediaSessionCreating>(remoteControl, forward);
    _messages.on<MediaSessionCreated>(remoteControl, forward);
}

void ServiceApplication::onFatalError(FatalError error) {
    // While the user signs out or the computer shuts down, the system lets no program start. That is no
    // failure.
    if (GetSystemMetrics(SM_SHUTTINGDOWN) != 0) {
        _taskQueue->push([this, error] { onFatalError(error); }, endOfSessionMs);
        return;
    }
    auto restarts = _params.getInt(param::RestartedAfterFatalError, 0);
    const auto action = error.requiredAction;
    if (action == FatalError::RequiredAction::Restart) {
        if (++restarts >= uselessRestarts) error.requiredAction = FatalError::RequiredAction::Nothing;
        _params.setValue(param::RestartedAfterFatalError, std::to_string(restarts));
    }
    _logger.fatal("Fatal error occured, type: %s, component: %s, required action: %s, count: %d",
                  toString(error.type), toString(error.component), toString(action), restarts);
    if (error.type == FatalError::Type::MediaSessionFailure) _session.resetMediaConnection();
    if (error.component == FatalError::Component::RemoteControl) _session.reportFatalError(error);
}

void ServiceApplication::onDisplayChanged(const DisplayChanged& change) {
    const auto monitors = change.GetMonitorList();
    for (const auto& monitor : monitors) {
        _logger.debug("DisplayChanged, monitor id: %u size: %d %d %d %d %s", monitor.id, monitor.left,
                      monitor.right, monitor.bottom, monitor.top, toString(change.state));
    }
    _displayChange = change;
    if (!monitors.empty()) {
        _params.setValue(param::SelectedMonitorId,
                         std::to_string(monitors.size() == 1 ? monitors.front().id : change.allMonitorId));
    }
    _ipcController->send(ApplicationType::AttendedUi, persistence::json_serialize(change));
}

void ServiceApplication::onIpcClientConnected(const std::string& name) {
    // New windows do not know yet which screen the technician sees.
    if (name == helper::toString(ApplicationType::AttendedUi)) {
        _ipcController->send(ApplicationType::AttendedUi, persistence::json_serialize(_displayChange));
        _customersWindows.onLinkChanged();
    }
}

void ServiceApplication::onIpcLinkLost(const std::string& name) {
    if (name == helper::toString(ApplicationType::AttendedUi)) _customersWindows.onLinkChanged();
}

} // namespace solvane::service
