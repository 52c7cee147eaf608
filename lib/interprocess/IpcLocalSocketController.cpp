#include "interprocess/IpcLocalSocketController.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include <boost/assert.hpp>

#include "common/logging/Masking.h"

using namespace std::chrono_literals;

namespace interprocess {
namespace {

using Kind = helper::ApplicationType;

constexpr auto loopPeriod = 200ms;
// The host may have closed the link because another process of our kind has taken our place.
constexpr auto pauseAfterLoss = 1s;
// While a process stays away, the attempts to reach it become rarer.
constexpr auto longestPause = 5s;
// A link is missing when two checks after its loss have not found it.
constexpr auto checkPeriod = 2s;
constexpr std::size_t manyMessages = 50;
// Of messages for a process that stays away. The technician's longest text for the clipboard has room.
constexpr std::size_t mostWaitingBytes = 128 << 20;
// A log line can't hold more.
constexpr std::size_t longestShown = 16'000;

} // namespace

IpcLocalSocketController::IpcLocalSocketController(const std::string& applicationName,
                                                   const std::string& installationId,
                                                   common::ITaskScheduler& scheduler, IIpcQtSocketPlugin* qt,
                                                   std::unique_ptr<common::ILogger> logger, Kind guest)
    : _appHostPriorities(hostPriorities(guest)),
      _name(applicationName),
      _installationId(installationId),
      _qt(qt),
      _logger(std::move(logger)),
      _queue(scheduler.createTaskQueue("IpcLocalSocketController")) {
    BOOST_ASSERT_MSG(qt, "qt should be non-null");
}

IpcLocalSocketController::~IpcLocalSocketController() {
    if (!isStopped()) stop();
}

bool IpcLocalSocketController::start() {
    // As a task, so that the observers hear of it after this call, and before the first connection.
    push([this] { notify(&IIpcControllerClient::onIpcListening, _name); });
    hostServer();
    for (const auto& [kind, priority] : _appHostPriorities) {
        if (howToConnect(kind) == ConnectMode::Connect) createSocketTo(kind);
    }
    return true;
}

bool IpcLocalSocketController::send(const Kind& to, const std::string& json) {
    if (json.empty()) return false;
    auto& peer = addressed(to);
    // What already waits goes first.
    if (peer.waiting.empty() && write(peer, json)) {
        logMessage(Level::Trace, {"sending data from ", _name, " to ", helper::toString(to)}, json);
        return true;
    }
    logMessage(Level::Debug, {"not sending data from ", _name, " to ", helper::toString(to)}, json);
    if (isStopped()) return true;
    if (peer.waitingBytes + json.size() > mostWaitingBytes) {
        common::logErrorRateLimited(*_logger, 60s, "Too much waits for %s, the rest is dropped",
                                    helper::toString(to));
        return false;
    }
    peer.waiting.push_back(json);
    peer.waitingBytes += json.size();
    want(to);
    return true;
}

bool IpcLocalSocketController::sendSync(const Kind& to, const std::string& json) {
    if (json.empty()) return false;
    auto& peer = addressed(to);
    if (!peer.isLinked || !peer.socket->isConnected()) {
        logMessage(Level::Warning, {"not sending data sync from ", _name, " to ", helper::toString(to)},
                   json);
        return false;
    }
    logMessage(Level::Info, {"sending data sync from ", _name, " to ", helper::toString(to)}, json);
    sendWaiting(peer, Level::Trace);
    return peer.socket->writeData(json, true);
}

void IpcLocalSocketController::connectToService(const std::string& name) {
    _logger->debug("%s connectToService %s", _name.c_str(), name.c_str());
    const auto kind = helper::toApplicationType(name);
    if (!addressed(kind).isLinked) want(kind);
}

void IpcLocalSocketController::disconnectApplication(const Kind& application, bool now) {
    _logger->debug("interprocess::IpcLocalSocketController::disconnectApplication");
    if (!now) {
        _logger->info("Not disconnecting IPC now");
        return;
    }
    _logger->debug("onDisconnected from %s", helper::toString(application));
    auto& peer = _peers[application];
    if (peer.socket) peer.socket->disable();
    peer.socket.reset();
    // The socket's last calls may still wait as tasks.
    peer.socketNumber = 0;
    peer.isLinked = false;
    peer.isWanted = !peer.waiting.empty();
    peer.isKnown = false;
    peer.checksSinceLoss = 0;
    watch(application);
}

void IpcLocalSocketController::disable() {
    _isDisabled = true;
    if (_server) _server->disable();
    for (const auto& [number, socket] : _strangers) socket->disable();
    for (const auto& [kind, peer] : _peers) {
        if (peer.socket) peer.socket->disable();
    }
}

bool IpcLocalSocketController::stop() {
    _logger->debug("stopping ipc");
    if (!Stoppable::stop()) return false;
    disable();
    // Releasing a socket waits for its running call, so nothing is pushed afterwards.
    _server.reset();
    _strangers.clear();
    _peers.clear();
    _queue->finish([this] { _queue->assertOnNextPush(); }, true);
    return true;
}

IpcLocalSocketController::ConnectMode IpcLocalSocketController::howToConnect(Kind peer) const {
    const auto myType = helper::toApplicationType(_name);
    BOOST_ASSERT_MSG(myType != helper::ApplicationType::None, "should be a valid application name string");
    BOOST_ASSERT_MSG(_appHostPriorities.count(myType) > 0, "app's relation to other app's should be defined");
    const auto own = _appHostPriorities.find(myType);
    const auto other = _appHostPriorities.find(peer);
    if (own == _appHostPriorities.end() || other == _appHostPriorities.end()) return ConnectMode::NoLink;
    if (own->second == other->second) return ConnectMode::NoLink;
    return other->second < own->second ? ConnectMode::Connect : ConnectMode::Accept;
}

std::string IpcLocalSocketController::endpointName(Kind kind) const {
    return std::string(helper::toString(kind)) + "_" + _installationId;
}

void IpcLocalSocketController::hostServer() {
    if (isStopped()) return;
    const auto endpoint = endpointName(helper::toApplicationType(_name));
    _logger->debug("%s hosting at %s", _name.c_str(), endpoint.c_str());
    _server = _qt->createIpcLocalServer(endpoint, [this](QtOwned<IIpcLocalSocket> connection) {
        if (!connection) return _logger->warning("connectCallback has an invalid pointer");
        _logger->debug("server emitting new socket");
        const std::shared_ptr<IIpcLocalSocket> socket = std::move(connection);
        const int number = ++_lastSocketNumber;
        setHandlers(*socket, number);
        socket->setTargetHandler([this, number](IIpcLocalSocket* stranger, const std::string& name) {
            const auto kind = helper::toApplicationType(name);
            if (_appHostPriorities.count(kind) == 0) stranger->disable();
            push([this, kind, number] { onHello(kind, number); });
        });
        push([this, number, socket] {
            if (!_isDisabled) _strangers[number] = socket;
        });
    });
}

void IpcLocalSocketController::createSocketTo(Kind kind) {
    if (isStopped()) return;
    const std::string name = helper::toString(kind);
    const auto endpoint = endpointName(kind);
    _logger->debug("%s trying to connect to %s at %s", _name.c_str(), name.c_str(), endpoint.c_str());
    const int number = ++_lastSocketNumber;
    const auto onConnected = [this, kind, number](IIpcLocalSocket* socket, const std::string&) {
        setHandlers(*socket, number);
        _logger->debug("Writing hello to server: %s", helper::toString(kind));
        // The other process takes the first text for our name, so nothing may be written before this.
        const bool helloSent = socket->writeData(_name, true);
        BOOST_ASSERT_MSG(helloSent, "hello should succeed on fresh socket!");
        if (!helloSent) return;
        push([this, kind, number] {
            if (_peers[kind].socketNumber != number) return;
            onLinked(kind);
            // When the other process refuses us during the hello, the news of the loss has come before this
            // task.
            if (!_peers[kind].socket->isConnected()) onDisconnected(kind, number);
        });
    };
    auto& peer = _peers[kind];
    peer.socketNumber = number;
    peer.socket = _qt->createIpcLocalSocket(endpoint, name, onConnected);
    peer.socket->setErrorHandler([this, kind](IIpcLocalSocket*, const std::string& target) {
        push([this, kind, target] {
            if (!_peers[kind].isKnown) return;
            common::logErrorRateLimited(*_logger, 60s, "Connection failed to %s", target.c_str());
        });
    });
}

void IpcLocalSocketController::setHandlers(IIpcLocalSocket& socket, int number) {
    socket.setMessageHandler([this](IIpcLocalSocket*, const std::string& sender, const std::string& json) {
        const auto kind = helper::toApplicationType(sender);
        logMessage(Level::Trace, {"got message from ", helper::toString(kind)}, json);
        push([this, kind, json] { notify(&IIpcControllerClient::onIpcClientMessageReceived, kind, json); });
    });
    socket.setDisconnectedHandler([this, number](IIpcLocalSocket*, const std::string& name) {
        push([this, number, kind = helper::toApplicationType(name)] { onDisconnected(kind, number); });
    });
}

void IpcLocalSocketController::onHello(Kind kind, int number) {
    const auto stranger = _strangers.extract(number);
    if (!stranger) return;
    if (_appHostPriorities.count(kind) == 0) {
        return _logger->warning("%s takes no part in the links, closing its connection",
                                helper::toString(kind));
    }
    auto& peer = _peers[kind];
    if (peer.isLinked) {
        _logger->info("replacing existing socket from %s to %s", _name.c_str(), helper::toString(kind));
    }
    if (peer.socket) {
        takeBack(kind, peer);
        peer.socket->disable();
    }
    peer.socket = stranger.mapped();
    peer.socketNumber = number;
    onLinked(kind);
}

void IpcLocalSocketController::onLinked(Kind kind) {
    _logger->info("%s onConnected to %s", _name.c_str(), helper::toString(kind));
    auto& peer = _peers[kind];
    peer.isLinked = true;
    // Before the observers hear of the link and send something newer.
    sendWaiting(peer, Level::Trace);
    peer.isWanted = !peer.waiting.empty();
    _logger->trace("onConnected to %s, notifyClients", helper::toString(kind));
    notify(&IIpcControllerClient::onIpcClientConnected, helper::toString(kind));
}

void IpcLocalSocketController::onDisconnected(Kind kind, int number) {
    _strangers.erase(number);
    auto& peer = _peers[kind];
    if (!peer.isLinked || peer.socketNumber != number) return;
    _logger->debug("onDisconnected from %s", helper::toString(kind));
    peer.isLinked = false;
    peer.checksSinceLoss = 0;
    takeBack(kind, peer);
    if (howToConnect(kind) == ConnectMode::Connect) {
        want(kind);
        peer.nextAttempt = Clock::now() + pauseAfterLoss;
    } else {
        peer.socket.reset();
    }
    watch(kind);
    notify(&IIpcControllerClient::onIpcLinkLost, helper::toString(kind));
}

IpcLocalSocketController::Peer& IpcLocalSocketController::addressed(Kind kind) {
    auto& peer = _peers[kind];
    peer.isKnown = true;
    if (!peer.socket) {
        _logger->trace("socket not found from %s to %s", _name.c_str(), helper::toString(kind));
    }
    return peer;
}

// A text that an open link refuses is too long for every link. It is dropped, or it would hold back all that
// follow.
bool IpcLocalSocketController::write(const Peer& peer, const std::string& json) {
    const auto isOpen = [&] { return peer.isLinked && peer.socket->isConnected(); };
    return isOpen() && (peer.socket->writeData(json, false) || isOpen());
}

void IpcLocalSocketController::sendWaiting(Peer& peer, Level level) {
    while (!peer.waiting.empty() && write(peer, peer.waiting.front())) {
        logMessage(level, {"loop sending"}, peer.waiting.front());
        peer.waitingBytes -= peer.waiting.front().size();
        peer.waiting.pop_front();
        _lastProgress = Clock::now();
    }
}

void IpcLocalSocketController::takeBack(Kind kind, Peer& peer) {
    // The next windows may be another user's, who must not read this. The session tells them all that is for
    // them.
    if (kind == Kind::AttendedUi) {
        peer.waiting.clear();
        peer.waitingBytes = 0;
        peer.isWanted = false;
        return;
    }
    auto unwritten = peer.socket->takeUnwritten();
    for (const auto& json : unwritten) peer.waitingBytes += json.size();
    std::move(peer.waiting.begin(), peer.waiting.end(), std::back_inserter(unwritten));
    peer.waiting = std::move(unwritten);
}

void IpcLocalSocketController::want(Kind kind) {
    if (isStopped()) return;
    const auto now = Clock::now();
    auto& peer = _peers[kind];
    if (!std::exchange(peer.isWanted, true)) peer.wantedSince = now;
    if (howToConnect(kind) == ConnectMode::Connect) watch(kind);
    if (std::exchange(_isLoopRunning, true)) return;
    _reportedNoProgress = false;
    _lastProgress = now;
    _queue->push([this](bool& runAgain, std::uint32_t) { runAgain = runLoop(); }, loopPeriod.count());
}

bool IpcLocalSocketController::runLoop() {
    auto level = Level::Trace;
    if (Clock::now() - _lastProgress > 2s && !std::exchange(_reportedNoProgress, true)) {
        _logger->debug("no progress in loop for 2 seconds. Raising logs to Debug");
        level = Level::Debug;
    }

    std::size_t unsent = 0;
    bool runAgain = false;
    for (auto& [kind, peer] : _peers) {
        if (!peer.isWanted) continue;
        if (peer.isLinked) {
            sendWaiting(peer, level);
            peer.isWanted = !peer.waiting.empty();
        } else {
            connect(kind, peer, level);
        }
        for (const auto& json : peer.waiting)
            logMessage(level, {"loop cannot send to:", helper::toString(kind)}, json);
        unsent += peer.waiting.size();
        runAgain |= peer.isWanted;
    }
    if (unsent > manyMessages && !std::exchange(_reportedUnsent, true)) {
        _logger->error("lots of unsent messages in loop: %zu", unsent);
    }
    _isLoopRunning = runAgain;
    return runAgain;
}

void IpcLocalSocketController::connect(Kind kind, Peer& peer, Level level) {
    const auto log = [&](const std::string& message) {
        _logger->log(level, _logger->fullName(), message, {});
    };
    const auto mode = howToConnect(kind);
    if (mode == ConnectMode::Accept) log(_name + " has pending message to client:" + helper::toString(kind));
    const auto now = Clock::now();
    if (mode != ConnectMode::Connect || _isDisabled || now < peer.nextAttempt) return;

    const auto pause = std::clamp<Clock::duration>((now - peer.wantedSince) / 10, loopPeriod, longestPause);
    peer.nextAttempt = now + pause;
    if (peer.socket) {
        log(_name + " reconnecting socket");
        peer.socket->connectSocket();
    } else {
        log(_name + " rejoining to " + helper::toString(kind));
        createSocketTo(kind);
    }
}

void IpcLocalSocketController::watch(Kind kind) {
    if (isStopped() || std::exchange(_peers[kind].isWatched, true)) return;
    _queue->push([this, kind](bool& runAgain, std::uint32_t) { runAgain = checkLink(kind); },
                 std::chrono::milliseconds(checkPeriod).count());
}

bool IpcLocalSocketController::checkLink(Kind kind) {
    auto& peer = _peers[kind];
    peer.isWatched = !peer.isLinked;
    if (peer.isLinked) return false;
    if (++peer.checksSinceLoss < 2) return true;

    const bool isMissed = peer.isKnown && howToConnect(kind) == ConnectMode::Connect;
    peer.isWatched = isMissed;
    peer.checksSinceLoss = 0;
    notify(&IIpcControllerClient::onIpcClientDisconnected, helper::toString(kind));
    return isMissed;
}

void IpcLocalSocketController::push(std::function<void()> task) {
    _queue->push(std::move(task));
}

void IpcLocalSocketController::logMessage(Level level, std::initializer_list<std::string_view> event,
                                          const std::string& json) const {
    // Masking takes time, so it is only done for a log that shows the text.
    if (_logger->level() > level) return;
    std::string message;
    for (const auto part : event) message += part;
    message += " msg:" + common::maskJson(std::string_view(json).substr(0, longestShown));
    _logger->log(level, _logger->fullName(), message, {});
}

} // namespace interprocess
