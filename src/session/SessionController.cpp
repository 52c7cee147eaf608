#include "session/SessionController.h"

#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "session/MessageComposer.h"
#include "text/Text.h"

namespace solvane::service {

using common::SessionChangeEvent;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;
using namespace messagecomposer;

namespace {

// The system may end the process while it waits for its last message.
constexpr auto longestWaitForStop = std::chrono::seconds(5);

} // namespace

SessionController::SessionController(common::ITaskScheduler& scheduler,
                                     std::unique_ptr<common::IConnectionController> connectionController,
                                     SessionParams& params, consent::TechnicianRights& rights,
                                     common::ISafeStore& answers, common::ISafeStore& chat,
                                     interprocess::IIpcController& ipcController, IFileManager& fileManager)
    : _scheduler(scheduler),
      _params(params),
      _rights(rights),
      _ipcController(ipcController),
      _fileManager(fileManager),
      _taskQueue(scheduler.createTaskQueue("SessionController")),
      _chat(ipcController, *_taskQueue, answers, chat),
      _files(fileManager, _chat, *_taskQueue, _logger, params, rights, chat,
             [this](const auto& message) { send(message); }),
      _incoming(*this, params, rights, _logger),
      _unreturnedLines(chat, common::UnreturnedItems::linesKey),
      _connectionController(std::move(connectionController)) {
    for (const auto& line : _unreturnedLines.all()) _writtenLines.insert(line.id);
    addTransitions();
    _messages.on<ProxyPasswordResponse>(ApplicationType::AttendedUi, [this](const auto& response) {
        if (response.from == proxyQuestionOrigin) post(Event::ProxyAuthenticationFinished, response);
    });
    _messages.on<ChatMessage>(ApplicationType::AttendedUi,
                              [this](const auto& chat) { onCustomerWrites(chat); });
    _ipcController.addObserver(this);
    _connectionController->setDelegate(this);
    _machine.setDelegate(this);
    _logger.setSubName(toString(State::Init));
    _sessionChanges = common::events::subscribeWithLast<common::events::LogonSessionChangeEvent>(
        [this](const auto& event) { handleSessionChangeEvent(event.change); });
    _logonScreen.look();
    _rights.set(Obstacle::TechnicianShows, _params.getAgentScreenShareStarted());
    _isOver = _rights.stands(Obstacle::Ended);
    _isPauseTold = _rights.stands(Obstacle::Refused);
    _isPermissionAwaited = _rights.stands(Obstacle::Asked);
    _chat.setCustomer(_rights.customer(), _isAccepted);
    _rightsChanges = _rights.onChange([this] { onRightsChanged(); });
}

SessionController::~SessionController() {
    stop();
}

bool SessionController::stop() {
    if (!Stoppable::stop()) return false;
    _sessionChanges.disconnect();
    _rightsChanges.disconnect();
    _ipcController.removeObserver(this);
    _machine.setDelegate(nullptr);
    _connectionController->setDelegate(nullptr);
    _connectionController->stop();
    _taskQueue->finish([] {}, true);
    return true;
}

void SessionController::stopSessionNow(StopType type) {
    stopSession(type);
    const auto end = Clock::now() + longestWaitForStop;
    _scheduler.runWhile([this, end] {
        return !_isConnectionStopped && _machine.state() != State::Done && Clock::now() < end;
    });
}

void SessionController::handleSessionChangeEvent(SessionChangeEvent change) {
    _logger.info("handleSessionChangeEvent: %s", toString(change));
    _params.setLogonSessionChangeEvent(static_cast<std::int32_t>(change));
    _logonScreen.onChange(change);
    using Told = SolvaneProtocol::LoginScreenChange;
    auto reason = StopType::None;
    switch (change) {
        case SessionChangeEvent::Locked:
            return send(ComposeLoginScreenEvent(Told::Locked));
        case SessionChangeEvent::Unlocked:
            // The chat does not yet tell of a technician who has come while the screen was locked.
            _taskQueue->push([this] { tellAccess(); });
            return send(ComposeLoginScreenEvent(Told::Unlocked));
        case SessionChangeEvent::SignedIn:
            return send(ComposeLoginScreenEvent(Told::SignedIn));
        case SessionChangeEvent::SignedOut:
            reason = StopType::SignOut;
            break;
        case SessionChangeEvent::EndSession:
            reason = StopType::CustomerReboot;
            break;
        case SessionChangeEvent::ChangeSession:
            if (!_params.isService()) return;
            _logonScreen.look();
            reason = StopType::SessionChange;
            break;
        default:
            return;
    }
    // An agent's session goes on.
    if (_params.isSessionFromUA()) return;
    // Before its start the session has no last message to send.
    if (reason == StopType::SessionChange || _machine.state() == State::Init) return stopSession(reason);
    stopSessionNow(reason);
}

void SessionController::send(const Bytes& message, common::IConnectionController::Completion completion) {
    _connectionController->sendMessage(message, std::move(completion));
}

void SessionController::report(const char* tag, std::map<std::string, common::metrics::MetricValue> values) {
    values[common::metrics::names::version] = common::clientVersion;
    _metrics.report({tag, std::move(values)});
}

void SessionController::onWindowsChange(const std::string& process) {
    if (helper::toApplicationType(process) == ApplicationType::AttendedUi) _chat.stopSending();
}

void SessionController::onStateChange(Machine*, const State& from, const State& to) {
    _logger.setSubName(toString(to));
    _logger.trace("state change from '%s' to '%s'", toString(from), toString(to));
}

void SessionController::onWillDoEvent(Machine*, const State& state, const Event& event) {
    _logger.trace("will do event '%s' in '%s'", toString(event), toString(state));
}

void SessionController::onDropEvent(Machine*, const State& state, const Event& event) {
    _logger.warning("drop event '%s' in '%s'", toString(event), toString(state));
}

void SessionController::onConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                                    const std::wstring& proxyUser, const std::wstring& proxyPassword) {
    post(Event::Connected, proxyHost, proxyPort, text::toUtf8(proxyUser), text::toUtf8(proxyPassword));
}

void SessionController::onDisconnected(bool willReconnect) {
    post(Event::Disconnected, willReconnect);
}

void SessionController::onMessage(const Bytes& message) {
    _taskQueue->push([this, message] {
        // Messages can still come while the link closes.
        const auto state = _machine.state();
        if (state != State::Disconnecting && state != State::Done) _incoming.receive(message);
    });
}

void SessionController::onProxyAuthenticationRequired(const std::string& proxy) {
    _proxy = proxy;
    post(Event::ProxyAuthenticationRequired);
}

} // namespace solvane::service
