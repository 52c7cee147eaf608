// SessionController: the table of its states and events, and the life of the session.

#include "common/logging/TelemetryTags.h"
#include "session/MessageComposer.h"
#include "session/SessionController.h"
#include "system/SystemInformation.h"

namespace solvane::service {

using helper::ApplicationType;
using namespace common::metrics;
using namespace interprocess::ipcmessages;
using namespace messagecomposer;
using Client = ISessionControllerClient;

namespace {

constexpr std::int64_t heartbeatPeriodMs = 3000;
// The link counts as dead so long after the last heartbeat of the servers.
constexpr auto longestSilence = std::chrono::seconds(20);
constexpr std::int64_t inputFailPeriodMs = 2000;
// The session ends after this time even if the link does not close.
constexpr std::int64_t longestStopMs = 5000;
constexpr std::int64_t longestWindowsStartMs = 10'000;
// The pause before the first try without the password.
constexpr std::int32_t secondsForProxyPassword = 5;

} // namespace

void SessionController::addTransitions() {
    using Self = SessionController;
    using S = State;
    using E = Event;
    const auto on = [this](Event event, std::initializer_list<State> states, auto handler) {
        for (const auto state : states) _machine.addTransition(state, event, handler);
    };

    on(E::StartSession, {S::Init}, &Self::start);
    on(E::Connected, {S::Connecting, S::Halted}, &Self::onLinkConnected);
    on(E::Disconnected, {S::Connecting, S::Connected, S::PickedUp}, &Self::onLinkDisconnected);
    on(E::Disconnected, {S::Halted}, &Self::onStillHalted);
    on(E::HeartbeatTimeout, {S::Connected, S::PickedUp}, &Self::onHeartbeatTimeout);
    on(E::SendHeartbeat, {S::Connected, S::PickedUp}, &Self::relay);
    on(E::ProxyAuthenticationRequired, {S::Connecting, S::Halted}, &Self::halt);
    on(E::ProxyAuthenticationFinished, {S::Halted}, &Self::onProxyPassword);
    on(E::ProxyAuthenticationFinished, {S::Connecting, S::Connected, S::PickedUp}, &Self::keepProxyPassword);

    on(E::RemoteControlPermissionRequest, {S::Connected}, &Self::askForRemoteControl);
    on(E::PickedUp, {S::Connected}, &Self::pickUp);
    on(E::Hold, {S::PickedUp}, &Self::hold);
    on(E::Ended, {S::Connected, S::PickedUp}, &Self::onEnded);
    on(E::StopSession, {S::Init, S::Connected, S::PickedUp, S::Halted}, &Self::stopping);
    on(E::StopSession, {S::Connecting}, &Self::stopEarly);
    on(E::Disconnected, {S::Disconnecting}, &Self::onStopped);

    on(E::SendSystemMessageToUi, {S::Connecting, S::Connected, S::PickedUp, S::Disconnecting},
       &Self::showSystemMessage);
    on(E::SendChatMessageToUi, {S::Connecting, S::Connected, S::PickedUp}, &Self::showChatMessage);
    on(E::SendChatHistory, {S::Init, S::Connecting, S::Connected, S::PickedUp, S::Halted},
       &Self::showHistory);
    on(E::SendChatMessage, {S::PickedUp}, &Self::relay);
    on(E::ClipboardChanged, {S::PickedUp}, &Self::relay);
    on(E::ForcePaste, {S::PickedUp}, &Self::onForcePaste);

    on(E::ReceiveMediaMessage, {S::Connected, S::PickedUp}, &Self::onMediaSignal);
    on(E::SendMediaMessage, {S::Connected, S::PickedUp}, &Self::relay);
    on(E::ResetMediaConnection, {S::Connected, S::PickedUp}, &Self::relay);
    on(E::SendInputFailTrue, {S::Connected, S::PickedUp}, &Self::setPause);
    on(E::SendInputFailFalse, {S::Connected, S::PickedUp}, &Self::setPause);
    on(E::CustomerControllingAction, {S::Connected, S::PickedUp}, &Self::setPause);
    on(E::CustomerScreenShareStateChanged, {S::Connecting, S::Connected, S::PickedUp, S::Halted},
       &Self::onScreenShare);
    on(E::ScreenBlankingResult, {S::Connected, S::PickedUp}, &Self::onScreenBlanked);
    on(E::FatalErrorOccurence, {S::Connecting, S::Connected, S::PickedUp}, &Self::onFatalError);
    on(E::EventBlockSendingFailed, {S::Connected, S::PickedUp}, &Self::relay);

    for (const auto report :
         {E::SendSystemInfo, E::SendProcessorUsage, E::SendProcessPerformanceInfos, E::SendNetworkUsage}) {
        on(report, {S::PickedUp}, &Self::relayReport);
    }
    on(E::ReceiveStartSystemInfoPolling, {S::PickedUp}, &Self::startSystemInfoPolling);
    on(E::ReceiveStopSystemInfoPolling, {S::PickedUp}, &Self::stopSystemInfoPolling);
    const std::initializer_list<State> whileItLasts{S::Init, S::Connecting, S::Connected, S::PickedUp,
                                                    S::Halted};
    on(E::FileBrowserPermissionRequest, {S::PickedUp}, &Self::askForFiles);
    on(E::FileBrowserPermissionRequest, {S::Connected}, &Self::declineFiles);
    on(E::FileBrowserPermissionResponse, whileItLasts, &Self::onFilesAnswer);
    on(E::FileSendRequest, whileItLasts, &Self::prepareFile);
    on(E::SendTransferGuid, whileItLasts, &Self::offerFile);
    on(E::FileSendCancelled, whileItLasts, &Self::cancelFile);
    on(E::FileDownloadRequested, whileItLasts, &Self::downloadFile);

    on(E::SendServiceStatus, {S::PickedUp}, &Self::onServiceStatus);
    on(E::SendServiceStatus, {S::Connecting, S::Connected, S::Halted}, &Self::onUnheardServiceStatus);
    on(E::SendVDKV4AutoLoginAvailable, {S::PickedUp}, &Self::relay);
    on(E::SendVDKV4AutoLoginUnavailable, {S::PickedUp}, &Self::relay);
    on(E::Autologon, {S::PickedUp}, &Self::relay);
}

SessionController::State SessionController::start() {
    _logger.info("start session");
    _connectionController->start(_params.getWebsocketUrl());
    notify(&Client::onSessionControllerConnecting, false);
    return State::Connecting;
}

SessionController::State SessionController::onLinkConnected(std::string proxyHost, std::uint16_t proxyPort,
                                                            std::string proxyUser,
                                                            std::string proxyPassword) {
    report(tags::healthSessionConnected, {{"lastEventId", _params.getLastEventId()}});
    startHeartbeats();

    _logger.debug("Supported features: ");
    const SystemInformation system;
    Hello hello;
    hello.sessionId = _params.getSessionId();
    hello.isService = _params.isService();
    hello.hostName = system.getHostName();
    hello.ipAddresses = system.getIpAddresses();
    hello.macAddresses = system.getMacAddresses();
    hello.isPremium = _params.isPremium();
    hello.isUserSessionAvailable = !_logonScreen.isUserAway();
    send(ComposeConnectToSession(hello));

    notify(&Client::onSessionControllerConnected, proxyHost, proxyPort, proxyUser, proxyPassword);
    // The former process has ended before it could tell the servers.
    if (_rights.stands(Obstacle::Ended)) stopSession(StopType::CustomerClose);
    return State::Connected;
}

void SessionController::startHeartbeats() {
    _logger.info("start heartbeat checking");
    onHeartbeat();
    _taskQueue->push(
        [this, link = ++_link](bool& runAgain, std::uint32_t) {
            if (link != _link) return;
            _logger.trace("Send heartbeat");
            post(Event::SendHeartbeat, ComposeHeartbeat());
            runAgain = Clock::now() - _lastHeartbeat < longestSilence;
            if (!runAgain) post(Event::HeartbeatTimeout);
        },
        heartbeatPeriodMs);
}

void SessionController::startRemoteControl() {
    const bool wasPaused = _pauses.latest().has_value();
    for (const auto condition : {PauseReason::InputFailure, PauseReason::CustomerControlling})
        _pauses.set(condition, false);
    // The technician may not have heard of the pause over the former link.
    if (wasPaused) sendRemoteControlState();
    notify(&Client::onSessionControllerRemoteControlRequested);
    startInputFailChecking();
}

void SessionController::startInputFailChecking() {
    if (_params.isService()) return _logger.info("Running in service mode, no need for inputfail checking");
    _logger.info("start inputfail checking");
    _taskQueue->push(
        [this, link = _link](bool& runAgain, std::uint32_t) {
            runAgain = link == _link;
            if (runAgain) notify(&Client::onSessionControllerInputFailStateRequest);
        },
        inputFailPeriodMs);
}

void SessionController::endChecks() {
    _logger.info("stop heartbeat checking");
    _logger.info("stop inputfail checking");
    ++_link;
    _isAccepted = false;
    _files.setHeard(false);
    _unreturnedLines.keep();
    _chat.keep();
}

SessionController::State SessionController::onLinkDisconnected(bool willReconnect) {
    _logger.info("session disconnected (reconnecting: %d)", willReconnect);
    endChecks();
    if (willReconnect) {
        notify(&Client::onSessionControllerConnecting, true);
        return State::Connecting;
    }
    _logger.error("unable to connect to websocket");
    notify(&Client::onSessionControllerDone, common::AttendedStopReason(_stopType));
    return State::Done;
}

SessionController::State SessionController::onHeartbeatTimeout() {
    _logger.warning("heartbeat timeout");
    _connectionController->restart();
    return _machine.state();
}

SessionController::State SessionController::halt() {
    _logger.info("Proxy information is necessary session controller goes to halted state.");
    askForPassword();
    // The customer may not answer, and another network may need no proxy.
    _connectionController->requestStart(secondsForProxyPassword);
    notify(&Client::onSessionControllerConnecting, true);
    return State::Halted;
}

// Another problem may keep the client from the servers by now.
SessionController::State SessionController::onStillHalted(bool) {
    notify(&Client::onSessionControllerConnecting, true);
    return State::Halted;
}

// New windows get the question from showHistory.
void SessionController::askForPassword() {
    _ipcController.sendSync(ApplicationType::AttendedUi,
                            persistence::json_serialize(ProxyPasswordRequest{_proxy, proxyQuestionOrigin}));
}

// The question came from a single request, and not from the session.
SessionController::State SessionController::keepProxyPassword(ProxyPasswordResponse response) {
    if (!response.cancelled)
        _connectionController->setProxyCredentials(response.description, response.username,
                                                   response.password);
    return _machine.state();
}

// A customer without the password at hand can open the question again from the chat.
SessionController::State SessionController::onProxyPassword(ProxyPasswordResponse response) {
    if (response.cancelled) return State::Halted;
    keepProxyPassword(response);
    const auto url = _params.getWebsocketUrl();
    if (url.empty()) {
        _logger.info("Can not reconnect, website URL was not found, restarting.");
        _connectionController->restart();
    } else {
        _connectionController->start(url);
    }
    return State::Connecting;
}

SessionController::State SessionController::askForRemoteControl(std::string technician) {
    _logger.info("RemoteControl permission request. Actual logon state: %s", toString(_logonScreen.state()));
    report(tags::healthSessionRemoteControlPermissionRequest);
    forgetPermissionAnswer();
    if (_logonScreen.isUserAway()) {
        send(ComposeRemoteControlPermissionResponse(true, true));
        if (_rights.stands(Obstacle::Refused)) sendScreenShareCommand(true);
        // The user who was asked has signed out, so no answer will come.
        if (_logonScreen.state() == LogonState::Logon && !_rights.hasRefused())
            _rights.set(Obstacle::Asked, false);
        return _machine.state();
    }
    _isPermissionAwaited = true;
    // Asked again, nothing happens: the customer could never click on a question that always comes anew.
    if (!_rights.isAskedFor(technician)) askCustomer(technician);
    _taskQueue->push(
        [this] {
            if (!_rights.stands(Obstacle::Asked) || !_rights.stands(Obstacle::NoWindows)) return;
            // The customer gets the question once there are windows. Until then the technician reads that
            // there is no user.
            _logger.warning("The customer's windows are missing, so nobody can be asked");
            remoteControlAnswered(true, true);
        },
        longestWindowsStartMs);
    return _machine.state();
}

SessionController::State SessionController::pickUp() {
    _connectionController->resetBackoff();
    _logger.info("Picked up. Actual logon state: %s", toString(_logonScreen.state()));
    if (_logonScreen.state() == LogonState::Lock)
        send(ComposeLoginScreenEvent(SolvaneProtocol::LoginScreenChange::Locked));
    if (_logonScreen.state() == LogonState::Logon)
        send(ComposeLoginScreenEvent(SolvaneProtocol::LoginScreenChange::SignedOut));
    if (_rights.stands(Obstacle::Refused)) sendScreenShareCommand(true);
    _isDenied = false;
    _files.setHeard(_isAccepted);
    notify(&Client::onSessionControllerPickedUp);
    return State::PickedUp;
}

SessionController::State SessionController::hold() {
    _logger.info("hold");
    _files.setHeard(false);
    notify(&Client::onSessionControllerHold);
    return State::Connected;
}

SessionController::State SessionController::onEnded(
    SolvaneProtocol::Session::SessionEvents::EndReason reason) {
    using SolvaneProtocol::Session::SessionEvents::EndReason;
    _logger.info("session ended (reason: '%s')", EnumNameEndReason(reason));
    if (reason == EndReason::CustomerEndedTheSession) {
        stopSession(StopType::CustomerClose);
    } else if (reason == EndReason::TechnicianEndedTheSession || reason == EndReason::TechnicalHoldTimedOut) {
        stopSession(StopType::TechnicianClose);
    }
    return _machine.state();
}

SessionController::State SessionController::stopping(StopType type) {
    report(tags::rcsQuitReason, {{"reason", common::toString(type)}});
    if (type == StopType::RcFailed || type == StopType::CustomerClose || type == StopType::TechnicianClose)
        notify(&Client::onSessionControllerStopScreenBlanking);
    const auto closing = closingMessage(type);
    if (closing.empty()) {
        closeLink();
    } else {
        // The link closes even if the message could not be sent.
        send(closing, [this](bool) { closeLink(); });
    }
    return enterDisconnecting(type);
}

SessionController::State SessionController::stopEarly(StopType type) {
    closeLink();
    return enterDisconnecting(type);
}

SessionController::State SessionController::enterDisconnecting(StopType type) {
    _logger.info("stop session: '%s'", common::toString(type));
    if (type == StopType::SessionChange && _isAccepted) _chat.forgetCustomer();
    endChecks();
    _stopType = type;
    _taskQueue->push(
        [this] {
            if (_machine.state() != State::Disconnecting) return;
            _logger.warning("The link does not close, the session ends without it");
            closeLink();
            _machine.raiseEvent(Event::Disconnected, false);
        },
        longestStopMs);
    notify(&Client::onSessionControllerStopping, common::AttendedStopReason(type));
    return State::Disconnecting;
}

void SessionController::closeLink() {
    _connectionController->stop();
    _isConnectionStopped = true;
}

SessionController::Bytes SessionController::closingMessage(StopType type) const {
    switch (type) {
        case StopType::RcFailed:
        case StopType::RestartAsService:
        case StopType::SessionChange:
            // The next process goes on with the session.
            return {};
        case StopType::CustomerReboot:
        case StopType::AgentRebootRequest:
            return ComposeCustomerRebooting(_params.getSessionId());
        case StopType::ForcedSessionTakeover:
            return ComposeForcedSessionTakeover();
        case StopType::SignOut:
            return ComposeLoginScreenEvent(SolvaneProtocol::LoginScreenChange::SignedOut);
        default:
            return ComposeCustomerEndedSession(_params.getSessionId());
    }
}

SessionController::State SessionController::onStopped(bool) {
    _logger.info("disconnected, session done");
    notify(&Client::onSessionControllerDone, common::AttendedStopReason(_stopType));
    return State::Done;
}

} // namespace solvane::service
