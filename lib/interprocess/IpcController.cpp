#include "interprocess/IpcController.h"

#include <utility>

#include "common/logging/Logger.h"
#include "common/logging/Masking.h"
#include "interprocess/queues/Connection.h"
#include "interprocess/queues/DataLink.h"
#include "interprocess/queues/Transport.h"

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
    _listener = makeTransport(Connection::create(_dataLink, _scheduler));
    _listener->listen();
    return true;
}

bool IpcController::stop() {
    if (!Stoppable::stop()) return false;
    _isDisabled = true;
    _listener.reset();
    _peers.clear();
    _retired.clear();
    if (_dataLink) _dataLink->stop();
    _queue->finish([] {}, true);
    return true;
}

std::unique_ptr<ITransport> IpcController::makeTransport(std::unique_ptr<IConnection> connection) {
    auto transport =
        std::make_unique<Transport>(std::move(connection), _scheduler.createTaskQueue("Transport"),
                                    std::make_unique<common::Logger>("Transport"));
    transport->setDelegate(this);
    return transport;
}

bool IpcController::send(const Kind& to, const std::string& json) {
    if (json.empty()) return false;
    const std::string name = helper::toString(to);
    if (!Transport::fits(json, _name, name)) {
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

ITransport::Result IpcController::sendWaiting(Peer& peer) {
    auto result = ITransport::Result::Sent;
    while (!peer.waiting.empty()) {
        result = peer.transport->send(peer.waiting.front(), ITransport::DeliveryMode::Unacknowledged, {});
        if (result != ITransport::Result::Sent) break;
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
        if (result == ITransport::Result::Sent) break;
        if (result == ITransport::Result::Failed || Clock::now() > deadline) return false;
        Sleep(sendPeriod);
    }
    return peer.transport->sendSync(json);
}

void IpcController::connectToService(const std::string& name, ConnectedCallback done) {
    const auto kind = helper::toApplicationType(name);
    push([this, kind, done = std::move(done)] {
        auto& peer = _peers[kind];
        if (!std::exchange(peer.isWanted, true) && !peer.isConnected) {
            peer.nextNotice = Clock::now() + noticePeriod;
        }
        if (done) peer.asked.push_back(done);
        if (peer.isConnected) return answer(peer, true);
        work();
    });
}

void IpcController::disconnectApplication(const Kind& application, bool /*now*/) {
    _logger->debug("Disconnecting from %s...", helper::toString(application));
    const auto found = _peers.find(application);
    if (found == _peers.end()) return;
    if (found->second.transport) found->second.transport->disconnect();
    retire(found->second);
    answer(found->second, false);
    _peers.erase(found);
}

void IpcController::disable() {
    _isDisabled = true;
    if (_listener) _listener->disconnect();
}

void IpcController::retire(Peer& peer) {
    peer.isConnected = false;
    if (!peer.transport) return;
    peer.transport->setDelegate(nullptr);
    _retired.push_back(std::move(peer.transport));
    push([this] { _retired.clear(); });
}

void IpcController::answer(Peer& peer, bool isConnected) {
    for (const auto& done : std::exchange(peer.asked, {})) done(isConnected);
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
    if (peer.isWanted && !peer.transport && now >= peer.nextAttempt && !_isDisabled) {
        peer.nextAttempt = now + connectPeriod;
        peer.transport = makeTransport(Connection::create(_dataLink, _scheduler));
        peer.transport->connect(helper::toString(kind), [](bool) {});
    }
    if (now < peer.nextNotice) return;
    peer.nextNotice = peer.isWanted ? now + noticePeriod : Clock::time_point::max();
    const std::string name = helper::toString(kind);
    _logger->info("participant disconnected: '%s'", name.c_str());
    push([this, name] { tell(&IIpcControllerClient::onIpcClientDisconnected, name); });
}

IpcController::Peer* IpcController::find(const ITransport& transport) {
    for (auto& [kind, peer] : _peers) {
        if (peer.transport.get() == &transport) return &peer;
    }
    return nullptr;
}

void IpcController::onConnected(ITransport& transport) {
    auto* const peer = find(transport);
    if (!peer) return;
    const auto name = transport.peerName();
    _logger->info("connection connected: '%s' to '%s'", transport.localName().c_str(), name.c_str());
    peer->isConnected = true;
    peer->nextNotice = Clock::time_point::max();
    push([this, name] { tell(&IIpcControllerClient::onIpcClientConnected, name); });
    answer(*peer, true);
    _logger->info("send pending messages to %s", name.c_str());
    sendWaiting(*peer);
}

void IpcController::onDisconnected(ITransport& transport) {
    auto* const peer = find(transport);
    if (!peer) return;
    const auto now = Clock::now();
    if (peer->isConnected) {
        peer->nextNotice = now + noticePeriod;
        peer->nextAttempt = now;
        push([this, name = transport.peerName()] { tell(&IIpcControllerClient::onIpcLinkLost, name); });
    }
    retire(*peer);
    answer(*peer, false);
    work();
}

void IpcController::onListening(ITransport& transport) {
    const auto name = transport.localName();
    _logger->debug("Transport %s is now listening. IPC is ready to receive connections.", name.c_str());
    push([this, name] { tell(&IIpcControllerClient::onIpcListening, name); });
}

void IpcController::onConnectRequest(ITransport&, const std::string& name,
                                     std::shared_ptr<const PeerProcess> process) {
    _logger->info("connection request from: '%s'", name.c_str());
    const auto kind = helper::toApplicationType(name);
    if (_participants.count(kind) == 0)
        return _logger->warning("%s takes no part in the links", name.c_str());
    auto& peer = _peers[kind];
    // The other process asks every second until it has its answer.
    if (peer.transport && peer.transport->isLinkTo(*process)) return;
    retire(peer);
    peer.transport = makeTransport(Connection::accept(_dataLink, _scheduler, name, std::move(process)));
}

// As tasks, since an observer may end the links when it hears of a message.
void IpcController::onMessage(ITransport& transport, const std::string& json) {
    push([this, from = helper::toApplicationType(transport.peerName()), json] {
        tell(&IIpcControllerClient::onIpcClientMessageReceived, from, json);
    });
}

void IpcController::onSyncMessage(ITransport& transport, const std::string& json) {
    push([this, from = helper::toApplicationType(transport.peerName()), json] {
        tell(&IIpcControllerClient::onIpcClientSyncMessageReceived, from, json);
    });
}

void IpcController::push(std::function<void()> task) {
    _queue->push(std::move(task));
}

} // namespace interprocess
