/*
 * Runs one link to another process, or the listener, as a state machine on an actor. Each state
 * function subscribes handlers for the messages it understands, and a handler moves on with
 * become. Requests from this process, received commands and ticks are turned into messages for
 * that actor; answers leave through tell, which writes JSON to the data link. The peer's name
 * decides which frames a link takes in, and _isOpen tells code outside the handlers whether _peer
 * may be used.
 */
#include "interprocess/queues/Connection.h"

#include <utility>

#include "common/logging/Logger.h"
#include "text/Random.h"

using namespace std::chrono_literals;

namespace interprocess {

using namespace protocol;

namespace {

constexpr auto longestDisconnecting = 2s;
constexpr auto connectPeriod = 1s;
// Sending a frame opens the other inbox, which takes time. So a process that has just said something is not
// asked.
constexpr auto pingPeriod = 3s;
// Silence alone doesn't end a link. With a question due every 3 s, a silent process is pinged at
// about 3, 6 and 9 s and gets a ConnectTo at about 12 s.
constexpr auto longestSilence = 10s;

} // namespace

std::unique_ptr<Connection> Connection::create(IConnectionDelegate& owner,
                                               std::shared_ptr<AsynchronousDataLink> dataLink,
                                               common::ITaskScheduler& scheduler) {
    std::unique_ptr<Connection> connection(new Connection(owner, std::move(dataLink), scheduler));
    // False, since there was no link yet whose end the owner would have to hear about.
    connection->_actor.become(&Connection::stateDisconnected, false);
    return connection;
}

std::unique_ptr<Connection> Connection::accept(IConnectionDelegate& owner,
                                               std::shared_ptr<AsynchronousDataLink> dataLink,
                                               common::ITaskScheduler& scheduler, const std::string& peerName,
                                               std::shared_ptr<const PeerProcess> peer) {
    std::unique_ptr<Connection> connection(new Connection(owner, std::move(dataLink), scheduler));
    connection->setPeerName(peerName);
    // Must not be null: isLinkTo and the connected state use it without a check.
    connection->_peer = std::move(peer);
    // Set before the state begins, so that isLinkTo already knows this link if the same process
    // asks again.
    connection->_isOpen = true;
    connection->_actor.become(&Connection::stateConnected);
    return connection;
}

Connection::Connection(IConnectionDelegate& owner, std::shared_ptr<AsynchronousDataLink> dataLink,
                       common::ITaskScheduler& scheduler)
    : _dataLink(std::move(dataLink)),
      _logger(std::make_unique<common::Logger>("IpcConnection")),
      _actor(this, scheduler.createTaskQueue("IpcConnectionActor")) {
    _logger->setSubName(localName());
    setDelegate(&owner);
    _dataLink->addObserver(this);
}

Connection::~Connection() {
    // From here on handlers find no owner and skip their callbacks. The data link is shared and
    // may live longer, so it must forget this observer too. _actor is declared last and is
    // therefore destroyed first, while the members its handlers use still exist.
    setDelegate(nullptr);
    _dataLink->removeObserver(this);
}

void Connection::connect(const std::string& name) {
    _logger->info("connect request to '%s'", name.c_str());
    _actor.post(RequestConnect{name});
}

void Connection::disconnect() {
    _logger->info("disconnect request");
    _actor.call<void>(RequestDisconnect{});
}

void Connection::listen() {
    _logger->info("listen request");
    _actor.post(RequestListen{});
}

DataLink::Result Connection::send(const std::string& json) {
    // A call instead of a post, because the caller needs the handler's result.
    return _actor.call<Result>(RequestSend{json});
}

bool Connection::sendSync(const std::string& json) {
    return _actor.call<bool>(RequestSendSync{json});
}

bool Connection::isLinkTo(const PeerProcess& process) {
    // _isOpen is checked first because _peer is set whenever it is true, but may be null
    // otherwise.
    if (!_isOpen || process.id() != _peer->id() || !_peer->isRunning()) return false;
    _heardAt = Clock::now();
    return true;
}

void Connection::stateDisconnected(Actor& actor, bool notify) {
    // The owner is told before the name is cleared, so it can still ask peerName() whose link has
    // ended.
    if (auto* const owner = delegate(); owner && notify) owner->onDisconnected(*this);
    setPeerName({});
    _peer.reset();
    // What was kept for a link that never began must not reach the next one.
    _early.clear();
    actor.subscribe<RequestListen>([&](const auto&) { actor.become(&Connection::stateListening); });
    actor.subscribe<RequestConnect>([&](const RequestConnect& request) {
        // Set before the request goes out, since isForUs drops an answer from any other name.
        setPeerName(request.name);
        // The inbox may be left from a process that has ended.
        _peer = PeerProcess::find(request.name);
        // Busy is good enough here: the connecting state repeats the request every second. Only
        // Failed, such as a missing inbox, ends the attempt.
        if (_peer && tell(request.name, ConnectTo{request.name, localName()}) != Result::Failed) {
            return actor.become(&Connection::stateConnecting);
        }
        common::logErrorRateLimited(*_logger, 60s, "unable to connect to '%s'", request.name.c_str());
        // Enters the same state again, which tells the owner and clears the name and the process.
        actor.become(&Connection::stateDisconnected, true);
    });
}

void Connection::stateConnecting(Actor& actor) {
    _logger->info("connecting");
    // The disconnected state has just sent the first request, so the next is due one period later.
    _next = Clock::now() + connectPeriod;
    const auto fail = [this, &actor](const char* reason) {
        _logger->error("%s", reason);
        actor.become(&Connection::stateDisconnected, true);
    };
    actor.subscribe<ConnectAccepted>([this](const ConnectAccepted& answer) { accepted(answer.from); });
    actor.subscribe<ConnectRejected>([fail](const auto&) { fail("connection request rejected"); });
    actor.subscribe<Timer>([this, fail](const auto&) {
        if (!_peer->isRunning()) return fail("the other process has ended");
        const auto now = Clock::now();
        if (now < _next) return;
        // The other process may have started after the last request and thrown it away unread.
        _next = now + connectPeriod;
        // The result doesn't matter, as the next period asks again.
        tellPeer(ConnectTo{_peerName, localName()});
    });
}

void Connection::accepted(const std::string& from) {
    _logger->info("connection accepted from: %s", from.c_str());
    // There may be several answers, one for each request.
    if (_isOpen) return;
    // The process that was asked may have ended, and another of its kind may have answered.
    const auto peer = _peer->isRunning() ? _peer : PeerProcess::find(_peerName);
    // The state stays as it is; the next timer finds that _peer has ended and fails the attempt.
    if (!peer) return;
    _peer = peer;
    _isOpen = true;
    // These can follow the acceptance before the connected state has its handlers. They are kept
    // in the order of arrival, across the four kinds.
    keepForConnected<Ping>();
    keepForConnected<Data>();
    keepForConnected<SyncData>();
    keepForConnected<Disconnect>();
    _actor.become(&Connection::stateConnected);
}

// Several commands may arrive at once, and the new state begins only after them.
template <typename Message>
void Connection::keepForConnected() {
    _actor.subscribe<Message>([this](const Message& message) {
        // The message is copied, as the reference is gone by the time of delivery. The call then
        // goes through the actor again and reaches the handler that the connected state has
        // subscribed by then.
        _early.push_back([this, message] { _actor.call<void>(message); });
    });
}

void Connection::stateConnected(Actor& actor) {
    // An accepted link has heard nothing yet. Without this, its _heardAt would be the clock's
    // epoch and look like a very long silence.
    _next = _heardAt = Clock::now();
    const auto end = [this, &actor] {
        // Cleared before the state changes, so that isLinkTo stops counting this link at once.
        _isOpen = false;
        actor.become(&Connection::stateDisconnected, true);
    };

    actor.subscribe<Data>([this](const Data& data) {
        if (auto* const owner = delegate()) owner->onData(*this, data.json);
    });
    actor.subscribe<SyncData>([this](const SyncData& data) {
        if (auto* const owner = delegate()) owner->onSyncData(*this, data.json);
    });
    actor.subscribe<Ping>([this](const Ping& ping) { tellPeer(Pong{ping.id}); });
    actor.subscribe<Timer>([this](const auto&) { keepAlive(); });
    actor.subscribe<PeerEnded>([this, end](const auto&) {
        _logger->info("%s has ended", _peerName.c_str());
        end();
    });

    actor.subscribe<RequestSend, Result>([this, end](const RequestSend& request) {
        // The inbox outlives its process, so sending could still succeed with nobody to read it.
        // The link is not ended here; keepAlive does that after it has fetched the last messages.
        if (!_peer->isRunning()) return Result::Failed;
        const auto result = tellPeer(Data{request.json});
        // Busy leaves the link standing and goes back to the caller, who may try again.
        if (result == Result::Failed) {
            _logger->error("unable to send message");
            end();
        }
        return result;
    });
    actor.subscribe<RequestSendSync, bool>([this](const RequestSendSync& request) {
        // The lambda holds its own share of the process, so it stays valid even if _peer is
        // replaced or reset.
        return _dataLink->sendSync(_peerName, toJson(Data{request.json}),
                                   [peer = _peer] { return peer->isRunning(); });
    });
    actor.subscribe<RequestDisconnect>([this, &actor, end](const auto&) {
        _isOpen = false;
        // Waiting for a Shutdown makes sense only if the Disconnect has arrived in the inbox.
        // After Busy or Failed no answer would come, so the link ends right away.
        if (tellPeer(Disconnect{}) == Result::Sent) return actor.become(&Connection::stateDisconnecting);
        _logger->warning("unable to send disconnect message");
        end();
    });
    actor.subscribe<Disconnect>([this, end](const auto&) {
        // This end closes even if the Shutdown can't be sent; the other one then runs into its own
        // timeout.
        if (tellPeer(Shutdown{}) != Result::Sent) _logger->warning("unable to send shutdown");
        _logger->info("disconnected");
        end();
    });

    // Comes after the subscriptions, so the handlers are ready, and before the kept commands, so
    // the owner knows the link before its first data.
    if (auto* const owner = delegate()) owner->onConnected(*this);
    // The exchange empties _early first. A kept Disconnect leads to the disconnected state, which
    // clears _early, and that must not touch the list being walked here.
    for (const auto& deliver : std::exchange(_early, {})) deliver();
}

// A link lives as long as both processes. If it ended while one of them stands still, the first messages of
// that process afterwards would be lost.
void Connection::keepAlive() {
    if (!_peer->isRunning()) {
        // The inbox may still hold its last messages.
        _dataLink->receive();
        // Posted behind whatever receive() has handed to onReceive, so those messages are handled
        // before the link ends.
        return _actor.post(PeerEnded{});
    }
    const auto now = Clock::now();
    if (now < _next) return;
    _next = now + pingPeriod;
    const auto silence = now - _heardAt;
    // After 2 s of silence nothing is sent, after 4 s a Ping, after 11 s a ConnectTo. The Pong
    // counts simply by arriving, since onReceive renews _heardAt for every command it lets in.
    if (silence < pingPeriod) return;
    if (silence <= longestSilence) {
        tellPeer(Ping{common::util::generateRandomString(10)});
    } else {
        // The other process may have lost the link. If it still has it, nothing changes.
        tellPeer(ConnectTo{_peerName, localName()});
    }
}

void Connection::stateDisconnecting(Actor& actor) {
    _logger->info("disconnecting");
    _since = Clock::now();
    const auto end = [&actor] { actor.become(&Connection::stateDisconnected, true); };
    actor.subscribe<Shutdown>([this, end](const auto&) {
        _logger->info("shutdown received");
        end();
    });
    actor.subscribe<Timer>([this, end](const auto&) {
        // The Shutdown may never come. Either way the state ends alike, and the owner hears
        // onDisconnected.
        if (Clock::now() - _since <= longestDisconnecting) return;
        _logger->warning("disconnect timeout");
        end();
    });
}

void Connection::stateListening(Actor& actor) {
    _logger->setSubName(localName() + ":Listener");
    // From now on isForUs takes the frames meant for a listener, whoever sent them, and onTick
    // posts no more timers.
    _isListener = true;
    _logger->info("listening");
    if (auto* const owner = delegate()) owner->onListening(*this);
    actor.subscribe<ConnectTo>([this](const ConnectTo& request) { answer(request); });
    actor.subscribe<RequestDisconnect>([this, &actor](const auto&) {
        _logger->info("RequestDisconnect");
        actor.become(&Connection::stateDisconnected, true);
    });
}

// Any process could write this name into a frame, so the process is looked for.
void Connection::answer(const ConnectTo& request) {
    auto process = PeerProcess::find(request.from);
    auto* const owner = delegate();
    if (!process || !owner) {
        _logger->debug("Sending ConnectRejected to %s from %s", request.from.c_str(), request.to.c_str());
        tell(request.from, ConnectRejected{});
        return;
    }
    // The owner comes first, so it can set up its end before the acceptance goes out and the other
    // process starts to send.
    owner->onConnectRequest(request.from, std::move(process));
    _logger->debug("Sending ConnectAccepted to %s from %s", request.from.c_str(), request.to.c_str());
    tell(request.from, ConnectAccepted{request.to});
}

bool Connection::isForUs(const ReceivedCommand& received) const {
    // Several connections can observe one data link, so each picks its own frames: the listener by
    // the flag, a link by the sender's name.
    return received.toListener ? _isListener : received.from == _peerName;
}

void Connection::onReceive(const ReceivedCommand& received) {
    if (!isForUs(received)) return;
    _heardAt = Clock::now();
    // Posts the concrete type, not the variant, because the states subscribe to Ping, Data and so
    // on.
    std::visit([this](const auto& command) { _actor.post(command); }, received.command);
}

// Posted, since it must not overtake what was sent before it.
void Connection::onSyncReceive(const ReceivedCommand& received) {
    const auto* const data = std::get_if<Data>(&received.command);
    // Its own type lets the connected state tell it from plain Data and call onSyncData.
    if (data && isForUs(received)) _actor.post(SyncData{data->json});
}

void Connection::onTick() {
    if (!_isListener) _actor.post(Timer{});
}

void Connection::setPeerName(const std::string& name) {
    _peerName = name;
    _logger->setSubName(localName() + ":" + name);
}

DataLink::Result Connection::tell(const std::string& to, const Command& command) {
    const bool isHeartbeat = std::holds_alternative<Ping>(command) || std::holds_alternative<Pong>(command);
    // A ConnectTo is marked for the listener, as the other process may have no link yet that would
    // accept this sender. Pings and Pongs are sent quietly to keep them out of the log.
    return _dataLink->send(to, toJson(command), std::holds_alternative<ConnectTo>(command), isHeartbeat);
}

} // namespace interprocess
