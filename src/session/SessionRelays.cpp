// SessionController: messages between the servers, the windows and the remote control.

#include "common/logging/TelemetryTags.h"
#include "session/MessageComposer.h"
#include "session/SessionController.h"
#include "text/Text.h"

namespace solvane::service {

using helper::ApplicationType;
using namespace common::metrics;
using namespace interprocess::ipcmessages;
using namespace messagecomposer;
using Client = ISessionControllerClient;
using consent::Right;

namespace {

// The event that changes the rights may also bring a line of its own, which stands first in the chat.
constexpr std::int64_t timeForLinesMs = 100;

constexpr const char* nameOf(const service::ServiceStatus& status) {
    constexpr const char* names[] = {"CredentialsNeeded", "WaitingForCustomerToAcceptUAC", "ElevationStarted",
                                     "ElevationFailed", "AlreadyElevated"};
    return names[status.index()];
}

const char* nameOf(CredentialsReason reason) {
    switch (reason) {
        case CredentialsReason::WrongCredentials:
            return "UsernameOrPasswordIncorrect";
        case CredentialsReason::NotAnAdministrator:
            return "NotAdminCredentialsProvided";
        default:
            return "Unknown";
    }
}

} // namespace

SessionController::State SessionController::relay(Bytes message) {
    send(message);
    return _machine.state();
}

// -- Chat

void SessionController::sendChatMessage(const std::string& text) {
    post(Event::SendChatMessage, ComposeChatMessage(_params.getSessionId(), text));
}

SessionController::State SessionController::showSystemMessage(ChatLog::SystemMessage message) {
    _chat.add(message);
    return _machine.state();
}

SessionController::State SessionController::showChatMessage(ChatLog::ChatMessage message) {
    if (!_chat.isNew(message)) return _machine.state();
    const auto& text = message.message.value;
    if (message.ownMessage)
        _chat.keepFor(_unreturnedLines.onReturned(text, message.messageId), message.messageId);
    _chat.add(message);
    if (!message.ownMessage) notify(&Client::onSessionControllerChatMessage, text, message.history);
    return _machine.state();
}

SessionController::State SessionController::showHistory() {
    _chat.sendHistory();
    // The questions have gone with the former windows.
    if (_rights.stands(Obstacle::Asked)) askCustomer(_rights.asker());
    if (_filesAskedFor) notify(&Client::onSessionControllerFileBrowserPermissionRequest);
    notify(&Client::onSessionControllerNewWindows);
    if (_machine.state() == State::Halted) askForPassword();
    return _machine.state();
}

// A line that is sent while the link dies would be lost, so it is kept until the servers return it. New
// windows send again what the main process may not have got.
void SessionController::onCustomerWrites(const ChatMessage& line) {
    const auto& text = line.message.value;
    // The former process may have sent this line. Once the chat is known, the windows send it again if it is
    // missing there.
    if (line.history && !_isChatKnown) return;
    if (!line.messageId.empty() && !_writtenLines.insert(line.messageId).second) return;
    _unreturnedLines.add({line.messageId, text, _isChatKnown, {}, {}, 0, false, _rights.customer()});
    if (_isAccepted) {
        send(ComposeChatMessage(_params.getSessionId(), text));
    } else {
        _unreturnedLines.keep();
    }
}

void SessionController::onAccepted() {
    // In a task, after those that show the history.
    _taskQueue->push([this, link = _link] {
        if (link != _link) return;
        _isAccepted = _isChatKnown = true;
        _chat.setCustomer(_rights.customer(), _isAccepted);
        _unreturnedLines.onChatKnown();
        for (const auto& line : _unreturnedLines.all())
            send(ComposeChatMessage(_params.getSessionId(), line.name));
        if (!_permissionAnswer.empty()) send(_permissionAnswer);
        _files.setHeard(_machine.state() == State::PickedUp);
        sayFilesAnswer();
    });
}

void SessionController::onRejected() {
    _ipcController.sendSync(ApplicationType::AttendedUi,
                            persistence::json_serialize(QuitRequest{true, false}));
    post(Event::Ended, SolvaneProtocol::Session::SessionEvents::EndReason::TechnicianEndedTheSession);
}

// -- The customer's answers

void SessionController::askCustomer(const std::string& technician) {
    _rights.ask(technician);
    notify(&Client::onSessionControllerRemoteControlPermissionRequest, technician);
}

void SessionController::remoteControlAnswered(bool isDeclined, bool hasTimedOut) {
    const auto* const result = hasTimedOut ? "nouser" : isDeclined ? "denied" : "accepted";
    report(tags::healthSessionRemoteControlPermissionResponse,
           {{"result", result}, {"logonstate", toString(_logonScreen.state())}});
    _logger.debug("requestStartSession %s", result);
    // A technician who helps already reads it from the state of the control.
    if (!_isPermissionAwaited) return _logger.debug("Rc session forced to start");
    _isDenied = isDeclined && !hasTimedOut;
    _permissionAnswer = ComposeRemoteControlPermissionResponse(isDeclined, hasTimedOut);
    if (_isAccepted) send(_permissionAnswer);
}

void SessionController::clipboardChanged(const std::string& text) {
    post(Event::ClipboardChanged, ComposeClipboardChanged(text));
}

SessionController::State SessionController::onForcePaste() {
    notify(&Client::onSessionControllerForcePasteRequest);
    return _machine.state();
}

SessionController::State SessionController::onScreenShare() {
    sendScreenShareCommand(_rights.stands(Obstacle::Refused));
    return _machine.state();
}

void SessionController::sendScreenShareCommand(bool isPaused) {
    _isPauseTold = isPaused;
    send(ComposeSendCustomerScreenShareCommand(_params.getSessionId(), isPaused,
                                               _incoming.remoteAccessType()));
}

void SessionController::onRightsChanged() {
    _chat.setCustomer(_rights.customer(), _isAccepted);
    // The technician reads why mouse and keys rest.
    const bool isAsked = _rights.stands(Obstacle::Asked) || _rights.stands(Obstacle::QuestionOpen);
    if (!_rights.stands(Obstacle::NobodyHelps) && _pauses.set(PauseReason::PermissionQuestion, isAsked))
        sendRemoteControlState();
    // A technician whose request was denied reads of the pause only after the pick-up.
    const bool isPaused = _rights.stands(Obstacle::Refused);
    if (isPaused != _isPauseTold && !(isPaused && _isDenied))
        _machine.raiseEvent(Event::CustomerScreenShareStateChanged);
    _files.goOn();
    _taskQueue->push([this] { tellAccess(); }, timeForLinesMs);
    // The customer has clicked, or the windows have written the end to the disk before they crashed.
    if (_rights.stands(Obstacle::Ended) && !std::exchange(_isOver, true))
        stopSession(StopType::CustomerClose);
}

void SessionController::accessBegins(bool isHistory) {
    _chat.awaitAccess(!isHistory);
    // In a task, after those that show the former lines.
    if (!isHistory) _taskQueue->push([this] { tellAccess(); });
}

// A user who has locked the screen reads it after the unlock.
void SessionController::tellAccess() {
    const auto technician = _rights.technician();
    if (technician.empty() || _logonScreen.isUserAway()) return;
    if (_rights.stands(Obstacle::Refused)) {
        _chat.tellAccess(common::SystemMessage::ScreenSharingPaused, technician);
    } else if (_rights.may(Right::SeeScreen) || _rights.may(Right::Control)) {
        // Either right is enough: an open question takes the control away only for a moment.
        _chat.tellAccess(_rights.stands(Obstacle::OnlyLooks) ? common::SystemMessage::RemoteViewConnected
                                                             : common::SystemMessage::RemoteControlConnected,
                         technician);
    }
}

// -- Remote control

// A signal holds the keys of the media session, so the log has only its length.
SessionController::State SessionController::onMediaSignal(std::string signal) {
    _logger.trace("receive media message: %zu bytes", signal.size());
    notify(&Client::onSessionControllerMediaMessage, signal);
    return _machine.state();
}

void SessionController::sendMediaMessage(const std::string& signal) {
    _logger.trace("send media message: %zu bytes", signal.size());
    post(Event::SendMediaMessage, ComposeMediaSessionMessage(_params.getSessionId(), signal));
}

void SessionController::resetMediaConnection() {
    post(Event::ResetMediaConnection, ComposeResetMediaConnection());
}

void SessionController::sendInputFail(bool isFailing) {
    post(isFailing ? Event::SendInputFailTrue : Event::SendInputFailFalse, PauseReason::InputFailure,
         isFailing);
}

void SessionController::customerControllingAction(bool isInProgress) {
    post(Event::CustomerControllingAction, PauseReason::CustomerControlling, isInProgress);
}

SessionController::State SessionController::setPause(PauseReason reason, bool holds) {
    _pauses.set(reason, holds);
    return sendRemoteControlState();
}

SessionController::State SessionController::sendRemoteControlState() {
    return relay(ComposeRemoteControlState(_pauses.latest()));
}

SessionController::State SessionController::onScreenBlanked(bool isBlanked) {
    _logger.info("Send screen blanking result back to the agent. Result: %s",
                 isBlanked ? "Blanked" : "Not blanked");
    send(ComposeBlankScreenResult(isBlanked), [this](bool isSent) {
        if (isSent) {
            _logger.debug("Screen blank result successfully arrived to agent.");
        } else {
            _logger.error("Failed to send the screen blanking result to the agent.");
        }
    });
    return _machine.state();
}

void SessionController::reportFatalError(const FatalError& error) {
    post(Event::FatalErrorOccurence, error);
}

SessionController::State SessionController::onFatalError(FatalError error) {
    report(tags::healthFatalErrorPickedUp, {{"message", error.message}});
    const auto failure = ComposeComponentFailureMessage(error.type, error.message);
    if (!failure.empty()) send(failure);
    if (error.requiredAction == FatalError::RequiredAction::Restart) stopSession(StopType::RcFailed);
    return _machine.state();
}

void SessionController::eventBlockSendingFailed(const std::string& error) {
    post(Event::EventBlockSendingFailed,
         ComposeComponentFailureMessage(FatalError::Type::EventBlockSenderFailure, error));
}

// -- The computer

SessionController::State SessionController::onServiceStatus(service::ServiceStatus status) {
    _logger.debug("send service status: %s", nameOf(status));
    if (const auto* const needed = std::get_if<service::CredentialsNeeded>(&status);
        needed && needed->reason != CredentialsReason::AdministratorNeeded) {
        report(tags::healthServiceModeElevationWrongCredentials, {{"reason", nameOf(needed->reason)}});
    }
    if (const auto* const failed = std::get_if<service::ElevationFailed>(&status)) {
        report(tags::healthServiceModeElevationFailed,
               {{"reason", failed->customerDeclined ? "CustomerDeclinedUac" : "UnknownErrorOccured"}});
    }
    const bool isStarted = std::holds_alternative<service::ElevationStarted>(status);
    send(ComposeServiceStatus(status), [this, isStarted](bool) {
        // The Windows service goes on with the session.
        if (isStarted) stopSession(StopType::RestartAsService);
    });
    return _machine.state();
}

// No technician hears of it, but the Windows service waits for the end of this process.
SessionController::State SessionController::onUnheardServiceStatus(service::ServiceStatus status) {
    if (std::holds_alternative<service::ElevationStarted>(status)) stopSession(StopType::RestartAsService);
    return _machine.state();
}

void SessionController::sendUnattendedInstallStatus(SolvaneProtocol::UnattendedInstallState status) {
    send(ComposeUnattendedInstallStatus(status));
}

void SessionController::sendWallpaperResult(bool isSucceeded) {
    send(ComposeWallpaperResult(isSucceeded), [this](bool isSent) {
        if (isSent) {
            _logger.debug("Wallpaper setting result successfully arrived to agent.");
        } else {
            _logger.error("Failed to send the wallpaper setting result to the agent.");
        }
    });
}

void SessionController::autologon(AutologonEvent event) {
    post(Event::Autologon, ComposeAutologonStatus(event));
}

void SessionController::sendVDKV4AutoLoginAvailable(const std::wstring& domain, const std::wstring& user) {
    _logger.info("Sending v4 credentials available");
    post(Event::SendVDKV4AutoLoginAvailable,
         ComposeV4CredentialsAvailable(text::toUtf8(domain), text::toUtf8(user)));
}

void SessionController::sendVDKV4AutoLoginUnavailable() {
    _logger.info("Sending v4 credentials unavailable");
    post(Event::SendVDKV4AutoLoginUnavailable, ComposeV4CredentialsUnavailable());
}

// -- Information about the computer

// `what` names it for a log that is read closely.
void SessionController::sendSystemData(Event event, const platform::SystemData& data, const char* what) {
    const auto message = ComposeSystemInformation(data);
    if (message.empty()) return;
    std::string trace;
    if (what && _logger.level() == common::ILogger::Level::Trace) {
        rapidjson::Document json;
        std::visit([&](const auto& report) { toJsonValue(report, json, json.GetAllocator()); }, data);
        trace = std::string("send ") + what + ":\n" + persistence::toJsonText(json) + "\n";
    }
    post(event, message, trace);
}

void SessionController::sendSystemInfo(const platform::SystemParameters& parameters) {
    sendSystemData(Event::SendSystemInfo, parameters, "system info");
}

void SessionController::sendProcessorUsage(double percent) {
    sendSystemData(Event::SendProcessorUsage, ProcessorUsage{percent});
}

void SessionController::sendProcessPerformanceInfos(
    const std::vector<platform::ProcessPerformanceInfo>& processes) {
    sendSystemData(Event::SendProcessPerformanceInfos, PerformanceInfos{processes}, "performance infos");
}

void SessionController::sendNetworkUsage(const platform::TrafficInfo& traffic) {
    sendSystemData(Event::SendNetworkUsage, traffic, "network usage");
}

SessionController::State SessionController::relayReport(Bytes message, std::string trace) {
    // The customer may have said no while it was collected.
    if (!_rights.may(Right::SeeSystem)) return _machine.state();
    if (!trace.empty()) _logger.trace("%s", trace.c_str());
    return relay(std::move(message));
}

SessionController::State SessionController::startSystemInfoPolling() {
    _logger.info("start system info polling");
    notify(&Client::onSessionControllerStartSystemInfoPolling);
    return _machine.state();
}

SessionController::State SessionController::stopSystemInfoPolling() {
    _logger.info("stop system info polling");
    notify(&Client::onSessionControllerStopSystemInfoPolling);
    return _machine.state();
}

} // namespace solvane::service
