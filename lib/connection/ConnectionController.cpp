#include "connection/ConnectionController.h"

#include <algorithm>
#include <utility>

#include "common/logging/Logger.h"
#include "common/logging/Masking.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/WebSocketConnection.h"
#include "qt-platform/QtCorePlatform.h"
#include "text/NameOf.h"
#include "text/Random.h"

namespace common {
namespace {

using State = IConnectionController::State;
using Event = IConnectionController::Event;

constexpr std::int32_t longestBackoffSeconds = 60;
constexpr std::uint32_t secondaryFailureLimit = 5;

// A line of the log for an event, beside the state machine's own lines.
struct Announcement {
    State state;
    Event event;
    const char* text;
};
constexpr Announcement Announcements[] = {
    {State::Disconnected, Event::MessageSend, "ConnectionController::OnDisconnectedMessageSend"},
    {State::Disconnected, Event::Stop, "ConnectionController::OnDisconnectedStop"},
    {State::Disconnected, Event::Restart, "ConnectionController::OnConnectedRestart"},
    {State::Connecting, Event::Connected, "ConnectionController::OnConnectingConnected"},
    {State::Connecting, Event::Disconnected, "ConnectionController::OnConnectingDisconnected"},
    {State::Connecting, Event::Stop, "ConnectionController::OnConnectingStop"},
    {State::Connecting, Event::MessageSend, "ConnectionController::onConnectingMessageSend"},
    {State::Connected, Event::Disconnected, "ConnectionController::OnConnectedDisconnected"},
    {State::Connected, Event::Stop, "ConnectionController::OnConnectedStop"},
    {State::Connected, Event::Restart, "ConnectionController::OnConnectedRestart"},
    {State::Disconnecting, Event::Disconnected, "ConnectionController::OnDisconnectingDisconnected"},
    {State::Restarting, Event::Disconnected, "ConnectionController::OnRestartingDisconnected"},
    {State::Restarting, Event::MessageSend, "ConnectionController::onRestartingMessageSend"},
    {State::Restarting, Event::Stop, "ConnectionController::OnRestartingStop"},
    {State::Stopping, Event::Disconnected, "common::ConnectionController::onStoppingDisconnected"},
};

void answer(const IConnectionController::Completion& completion, bool sent) {
    if (completion) completion(sent);
}

} // namespace

const char* toString(State state) {
    static constexpr const char* names[] = {"Disconnected", "Connecting", "Connected", "Disconnecting",
                                            "Restarting",   "Stopping",   "Stopped"};
    return text::nameOf(state, names);
}

const char* toString(Event event) {
    static constexpr const char* names[] = {"Start",        "Stop",           "Restart",    "Connected",
                                            "Disconnected", "MessageReceive", "MessageSend"};
    return text::nameOf(event, names);
}

std::unique_ptr<IConnectionController> createConnectionController(ILogger& logger, ITaskScheduler& scheduler,
                                                                  QtCorePlatform& platform,
                                                                  helper::ApplicationType type) {
    logger.trace("Creating connection controller for %s app.", helper::toString(type));
    auto connection =
        std::make_unique<WebSocketConnection>(platform, std::make_unique<Logger>("WebSocketConnection"));
    return std::make_unique<ConnectionController>(scheduler.createTaskQueue("ConnectionController"),
                                                  std::move(connection),
                                                  std::make_unique<Logger>("ConnectionController"));
}

ConnectionController::ConnectionController(std::unique_ptr<ITaskQueue> taskQueue,
                                           std::unique_ptr<IConnection> connection,
                                           std::unique_ptr<ILogger> logger)
    : _logger(std::move(logger)),
      _connection(std::move(connection)),
      _taskQueue(std::move(taskQueue)),
      _machine(this) {
    using Self = ConnectionController;
    _machine.addTransition(State::Disconnected, Event::Start, &Self::onDisconnectedStart);
    _machine.addTransition(State::Disconnected, Event::Stop, &Self::onDisconnectedStop);
    _machine.addTransition(State::Disconnected, Event::Restart, &Self::onRestart);
    _machine.addTransition(State::Disconnected, Event::MessageSend, &Self::refuse);

    _machine.addTransition(State::Connecting, Event::Connected, &Self::onConnectingConnected);
    _machine.addTransition(State::Connecting, Event::Disconnected, &Self::onLinkLost);
    _machine.addTransition(State::Connecting, Event::Stop, &Self::onLinkStop);
    _machine.addTransition(State::Connecting, Event::MessageSend, &Self::refuse);

    _machine.addTransition(State::Connected, Event::Disconnected, &Self::onLinkLost);
    _machine.addTransition(State::Connected, Event::Stop, &Self::onLinkStop);
    _machine.addTransition(State::Connected, Event::Restart, &Self::onRestart);
    _machine.addTransition(State::Connected, Event::MessageReceive, &Self::deliver);
    _machine.addTransition(State::Connected, Event::MessageSend, &Self::send);

    _machine.addTransition(State::Disconnecting, Event::Disconnected, &Self::onLinkLost);
    _machine.addTransition(State::Disconnecting, Event::MessageReceive, &Self::deliver);

    _machine.addTransition(State::Restarting, Event::Disconnected, &Self::onLinkLost);
    _machine.addTransition(State::Restarting, Event::Stop, &Self::onRestartingStop);
    _machine.addTransition(State::Restarting, Event::MessageReceive, &Self::deliver);
    _machine.addTransition(State::Restarting, Event::MessageSend, &Self::refuse);

    _machine.addTransition(State::Stopping, Event::Disconnected, &Self::onStoppingDisconnected);

    _machine.setDelegate(this);
    _connection->setDelegate(this);
    _logger->setSubName(toString(_machine.state()));
}

// Calls made before the destruction are still carried out, but no scheduled start.
ConnectionController::~ConnectionController() {
    _isClosing = true;
    setDelegate(nullptr);
    _connection->setDelegate(nullptr);
    _machine.setDelegate(nullptr);
    _taskQueue->finish(
        [this] {
            _connection->disconnect();
            _connection.reset();
        },
        false);
}

template <typename... Arguments>
void ConnectionController::post(Event event, Arguments... arguments) {
    _taskQueue->push([this, event, arguments...] { _machine.raiseEvent(event, arguments...); });
}

void ConnectionController::start(const std::string& url) {
    post(Event::Start, url);
}
void ConnectionController::stop() {
    post(Event::Stop);
}
void ConnectionController::restart() {
    post(Event::Restart);
}

void ConnectionController::sendMessage(const Bytes& message, Completion completion) {
    post(Event::MessageSend, message, std::move(completion));
}

void ConnectionController::setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                               const std::wstring& password) {
    _connection->setProxyCredentials(proxy, user, password);
}

void ConnectionController::setHeader(const std::string& name, const std::string& value) {
    _connection->setHeader(name, value);
}

void ConnectionController::setSecondaryAndFallbackUrls(const std::string& secondary,
                                                       const std::string& fallback) {
    _secondaryUrl = secondary;
    _fallbackUrl = fallback;
    _secondaryFailures = 0;
}

void ConnectionController::requestStart(std::int32_t seconds) {
    _logger->info("requestStart after %d seconds", seconds);
    _taskQueue->push(
        [this, request = ++_lastStartRequest] {
            // Each failed attempt schedules the next one. Without this check, two scheduled starts would both
            // go on for ever.
            if (!_isClosing && request == _lastStartRequest)
                start(_secondaryUrl.empty() ? _url : _secondaryUrl);
        },
        seconds * std::int64_t{1000});
    ++_backoffExponent;
}

// Begins with 5 seconds and grows with each failure, up to longestBackoffSeconds. A random part is added, so
// that the clients don't all return at once when the servers come back.
std::int32_t ConnectionController::nextBackoffSeconds() {
    const auto grown = _backoffExponent == 0 ? 0 : std::int64_t{1} << std::min(_backoffExponent, 30u);
    const auto base = static_cast<std::int32_t>(std::min<std::int64_t>(grown + 5, longestBackoffSeconds));
    if (!_secondaryUrl.empty() && base == longestBackoffSeconds) ++_secondaryFailures;
    return base + util::randomInt(0, base);
}

State ConnectionController::onDisconnectedStart(std::string url) {
    _url = std::move(url);
    if (_url == _secondaryUrl && _secondaryFailures >= secondaryFailureLimit) {
        _secondaryUrl.clear();
        _secondaryFailures = 0;
        _url = _fallbackUrl;
        _logger->warning("Secondary URL failure, using fallback URL instead");
    }
    _logger->info("start, url: '%s'", maskUrl(_url).c_str());
    _connection->connect(_url);
    _connection->setDisconnectReason(DisconnectReason::ReconnectAfterBackoff);
    return State::Connecting;
}

State ConnectionController::onDisconnectedStop() {
    _connection->setDisconnectReason(DisconnectReason::NoReconnect);
    _logger->info("common::ConnectionController::onStopped");
    if (hasDelegate()) delegate()->onDisconnected(false);
    return State::Stopped;
}

State ConnectionController::onConnectingConnected(std::string proxyHost, std::uint16_t proxyPort,
                                                  std::wstring proxyUser, std::wstring proxyPassword) {
    if (hasDelegate()) delegate()->onConnected(proxyHost, proxyPort, proxyUser, proxyPassword);
    return State::Connected;
}

State ConnectionController::onLinkLost(DisconnectReason reason) {
    // The owner already knows that the proxy wants a password, and acts on it.
    if (reason == DisconnectReason::ProxyAuthenticationNeeded) return State::Disconnected;

    const bool afterBackoff = reason == DisconnectReason::ReconnectAfterBackoff;
    const bool willReconnect = afterBackoff || reason == DisconnectReason::ReconnectNow;
    const auto delay = afterBackoff ? nextBackoffSeconds() : 0;
    _logger->info("ConnectionController::OnDisconnected %d", willReconnect);
    if (hasDelegate()) delegate()->onDisconnected(willReconnect);
    if (willReconnect) requestStart(delay);
    return State::Disconnected;
}

State ConnectionController::onLinkStop() {
    _connection->setDisconnectReason(DisconnectReason::NoReconnect);
    _connection->disconnect();
    return State::Stopping;
}

State ConnectionController::onRestart() {
    _connection->setDisconnectReason(DisconnectReason::ReconnectAfterBackoff);
    _connection->disconnect();
    return State::Restarting;
}

// The connection is closing already, and will report its end.
State ConnectionController::onRestartingStop() {
    _connection->setDisconnectReason(DisconnectReason::NoReconnect);
    return State::Stopping;
}

State ConnectionController::onStoppingDisconnected(DisconnectReason) {
    return onDisconnectedStop();
}

State ConnectionController::deliver(Bytes message) {
    if (hasDelegate()) delegate()->onMessage(message);
    return _machine.state();
}

State ConnectionController::send(Bytes message, Completion completion) {
    _logger->trace("message send");
    _connection->sendMessage(message, std::move(completion));
    return State::Connected;
}

// Messages are not kept for a later connection. The owner can send them again.
State ConnectionController::refuse(Bytes, Completion completion) {
    answer(completion, false);
    return _machine.state();
}

void ConnectionController::onConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                                       const std::wstring& proxyUser, const std::wstring& proxyPassword) {
    post(Event::Connected, proxyHost, proxyPort, proxyUser, proxyPassword);
}

void ConnectionController::onDisconnected(DisconnectReason reason) {
    post(Event::Disconnected, reason);
}

void ConnectionController::onMessage(const Bytes& message) {
    post(Event::MessageReceive, message);
}

// The end of the socket follows with the same reason, and is then ignored.
void ConnectionController::onProxyAuthenticationRequired(const std::string& proxy) {
    _connection->setDisconnectReason(DisconnectReason::ProxyAuthenticationNeeded);
    if (hasDelegate()) delegate()->onProxyAuthenticationRequired(proxy);
    post(Event::Disconnected, DisconnectReason::ProxyAuthenticationNeeded);
}

void ConnectionController::onStateChange(Machine*, const State& from, const State& to) {
    _logger->trace("state change from '%s' to '%s'", toString(from), toString(to));
    _logger->setSubName(toString(to));
}

void ConnectionController::onWillDoEvent(Machine*, const State& state, const Event& event) {
    _logger->trace("will do event '%s' in '%s'", toString(event), toString(state));
    for (const auto& announcement : Announcements) {
        if (announcement.state == state && announcement.event == event)
            _logger->info("%s", announcement.text);
    }
}

void ConnectionController::onDropEvent(Machine*, const State& state, const Event& event) {
    _logger->warning("drop event '%s' in '%s'", toString(event), toString(state));
}

} // namespace common
