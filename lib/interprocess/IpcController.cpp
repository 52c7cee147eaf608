#include "interprocess/IpcController.h"

#include <utility>

#include "common/logging/Logger.h"
#include "common/logging/Masking.h"
#include "interprocess/queues/Envelope.h"

using namespace std::chrono_literals;

namespace interprocess {
namespace {

// The observers hear nothing of a shorter absence.
constexpr auto noticePeriod = 4s;
constexpr auto connectPeriod = 1s;
constexpr std::int64_t lookPeriod = 100;
// While a text waits for room in an inbox.
constexpr std::int64_t sendPeriod = 20;
constexpr auto longestWait = 5s;

} // namespace

IpcController::IpcController(std::string applicationName, std::string installationId,
                             common::ITaskScheduler& scheduler, std::unique_ptr<common::ILogger> logger,
                             Kind guest)
    : _participants(hostPriorities(guest)),
      _name(std::move(applicationName)),
      _installationId(std::move(installationId)),
      _scheduler(scheduler),
      _logger(std::move(logger)),
      _queue(scheduler.createTaskQueue("IpcController")) {}

IpcController::~IpcController() {
    stop();
}

bool IpcController::start() {
    _logger->info("IpcController start: '%s' ...", _name.c_str());
    auto link =
        std::make_unique<DataLink>(_installationId, _name, std::make_unique<common::Logger>("DataLink"));
    _dataLink = std::make_shared<AsynchronousDataLink>(std::move(link),
                                                       _scheduler.createTaskQueue("AsynchronousDataLink"),
                                                       std::make_unique<common::Logger>("IpcNetwork"));
    if (!_dataLink->init()) {
        _logger->error("unable to create data link");
        return false;
    }
    _listener = Connection::create(*this, _dataLink, _scheduler);
    _listener->listen();
    return true;
}

bool IpcController::stop() {
    if (!Stoppable::stop()) return false;
    _isDisabled = true;
    _listener.reset();
    // An agent's process lives on after its session, so the others would not notice.
    for (const auto& [kind, peer] : _peers) {
        if (peer.isConnected) peer.connection->disconnect();
    }
    _peers.clear();
    _retired.clear();
    if (_dataLink) _dataLink->stop();
    _queue->finish([] {}, true);
    return true;
}

bool IpcController::send(const Kind& to, const std::string& json) {
    if (json.empty()) return false;
    const std::string name = helper::toString(to);
    if (!envelope::fits(json, _name, name)) {
        _logger->error("A message of %zu bytes to %s is too long for a message queue", json.size(),
                       name.c_str());
        return false;
    }
    if (isStopped()) return true;
    auto& peer = _peers[to];
    peer.waiting.push_back(json);
    if (peer.isConnected) {
        sendWaiting(peer);
    } else if (_logger->level() <= common::ILogger::Level::Debug) {
        _logger->debug("queue message to: '%s', json: '%s'", name.c_str(), common::maskJson(json).c_str());
    }
    return true;
}

DataLink::Result IpcController::sendWaiting(Peer& peer) {
    auto result = DataLink::Result::Sent;
    while (!peer.waiting.empty()) {
        const auto& json = peer.waiting.front();
        if (_logger->level() <= common::ILogger::Level::Trace) {
            _logger->trace("send message: '%s'", common::maskJson(json).c_str());
        }
        result = peer.connection->send(envelope::wrap(json));
        if (result != DataLink::Result::Sent) break;
        peer.waiting.pop_front();
    }
    if (!peer.waiting.empty()) work();
    return result;
}

bool IpcController::sendSync(const Kind& to, const std::string& json) {
    if (json.empty()) return false;
    const auto found = _peers.find(to);
    if (found == _peers.end() || !found->second.isConnected) {
        _logger->warning("unable to find transport layer for application: '%s'", helper::toString(to));
        return false;
    }
    // What already waits goes first.
    auto& peer = found->second;
    const auto deadline = Clock::now() + longestWait;
    while (true) {
        const auto result = sendWaiting(peer);
        if (result == DataLink::Result::Sent) break;
        if (result == DataLink::Result::Failed || Clock::now() > deadline) return false;
        Sleep(sendPeriod);
    }
    return peer.connection->sendSync(envelope::wrap(json));
}

void IpcController::connectToService(const std::string& name) {
    push([this, kind = helper::toApplicationType(name)] {
        auto& peer = _peers[kind];
        const bool isNew = !std::exchange(peer.isWanted, true);
        if (peer.isConnected) return;
        if (isNew) peer.nextNotice = Clock::now() + noticePeriod;
        work();
    });
}

void IpcController::disconnectApplication(const Kind& application, bool /*now*/) {
    _logger->debug("Disconnecting from %s...", helper::toString(application));
    const auto found = _peers.find(application);
    if (found == _peers.end()) return;
    if (found->second.connection) found->second.connection->disconnect();
    retire(found->second);
    _peers.erase(found);
}

void IpcController::disable() {
    _isDisabled = true;
    if (_listener) _listener->disconnect();
}

void IpcController::retire(Peer& peer) {
    peer.isConnected = false;
    if (!peer.connection) return;
    peer.connection->setDelegate(nullptr);
    _retired.push_back(std::move(peer.connection));
    push([this] { _retired.clear(); });
}

void IpcController::work() {
    if (!isStopped() && !std::exchange(_isWorking, true)) lookAfter(0);
}

void IpcController::lookAfter(std::int64_t milliseconds) {
    _queue->push([this] { look(); }, milliseconds);
}

void IpcController::look() {
    bool isMissing = false, hasUnsent = false;
    for (auto& [kind, peer] : _peers) {
        mend(kind, peer);
        if (peer.isConnected) {
            hasUnsent |= !peer.waiting.empty();
        } else {
            isMissing |= peer.isWanted || peer.nextNotice != Clock::time_point::max();
        }
    }
    _isWorking = isMissing || hasUnsent;
    if (_isWorking) lookAfter(hasUnsent ? sendPeriod : lookPeriod);
}

void IpcController::mend(Kind kind, Peer& peer) {
    if (peer.isConnected) {
        sendWaiting(peer);
        return;
    }
    const auto now = Clock::now();
    if (peer.isWanted && !peer.connection && now >= peer.nextAttempt && !_isDisabled) {
        peer.nextAttempt = now + connectPeriod;
        peer.connection = Connection::create(*this, _dataLink, _scheduler);
        peer.connection->connect(helper::toString(kind));
    }
    if (now < peer.nextNotice) return;
    peer.nextNotice = peer.isWanted ? now + noticePeriod : Clock::time_point::max();
    const std::string name = helper::toString(kind);
    _logger->info("participant disconnected: '%s'", name.c_str());
    push([this, name] { tell(&IIpcControllerClient::onIpcClientDisconnected, name); });
}

IpcController::Peer* IpcController::find(const Connection& connection) {
    for (auto& [kind, peer] : _peers) {
        if (peer.connection.get() == &connection) return &peer;
    }
    return nullptr;
}

void IpcController::onConnected(Connection& connection) {
    auto* const peer = find(connection);
    if (!peer) return;
    const auto name = connection.peerName();
    _logger->info("connection connected: '%s' to '%s'", connection.localName().c_str(), name.c_str());
    peer->isConnected = true;
    peer->nextNotice = Clock::time_point::max();
    push([this, name] { tell(&IIpcControllerClient::onIpcClientConnected, name); });
    _logger->info("send pending messages to %s", name.c_str());
    sendWaiting(*peer);
}

void IpcController::onDisconnected(Connection& connection) {
    auto* const peer = find(connection);
    if (!peer) return;
    const auto now = Clock::now();
    if (peer->isConnected) {
        peer->nextNotice = now + noticePeriod;
        peer->nextAttempt = now;
        push([this, name = connection.peerName()] { tell(&IIpcControllerClient::onIpcLinkLost, name); });
    }
    retire(*peer);
    work();
}

void IpcController::onListening(Connection& connection) {
    const auto name = connection.localName();
    _logger->debug("Transport %s is now listening. IPC is ready to receive connections.", name.c_str());
    push([this, name] { tell(&IIpcControllerClient::onIpcListening, name); });
}

void IpcController::onConnectRequest(const std::string& name, std::shared_ptr<const PeerProcess> process) {
    _logger->info("connection request from: '%s'", name.c_str());
    const auto kind = helper::toApplicationType(name);
    if (_participants.count(kind) == 0)
        return _logger->warning("%s takes no part in the links", name.c_str());
    auto& peer = _peers[kind];
    // The other process asks every second until it has its answer.
    if (peer.connection && peer.connection->isLinkTo(*process)) return;
    retire(peer);
    // What waits may be for former windows. These may be another user's, who must not read it.
    const auto former = std::exchange(peer.process, process->id());
    if (kind == Kind::AttendedUi && former != 0 && former != peer.process) peer.waiting.clear();
    peer.connection = Connection::accept(*this, _dataLink, _scheduler, name, std::move(process));
}

void IpcController::onData(Connection& connection, const std::string& envelope) {
    tellMessage(&IIpcControllerClient::onIpcClientMessageReceived, connection, envelope);
}

void IpcController::onSyncData(Connection& connection, const std::string& envelope) {
    tellMessage(&IIpcControllerClient::onIpcClientSyncMessageReceived, connection, envelope);
}

// As a task, since an observer may end the links when it hears of a message.
template <typename Method>
void IpcController::tellMessage(Method method, const Connection& connection, const std::string& envelope) {
    const auto json = envelope::open(envelope);
    if (!json) return;
    push([=, from = helper::toApplicationType(connection.peerName())] { tell(method, from, *json); });
}

void IpcController::push(std::function<void()> task) {
    _queue->push(std::move(task));
}

} // namespace interprocess
