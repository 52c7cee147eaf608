#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "common/events/Delegate.h"
#include "common/logging/ILogger.h"
#include "common/tasks/Actor.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/queues/AsynchronousDataLink.h"
#include "interprocess/queues/PeerProcess.h"

namespace interprocess {

class Connection;

class IConnectionDelegate {
public:
    virtual ~IConnectionDelegate() = default;

    virtual void onDisconnected(Connection& connection) = 0;
    virtual void onConnected(Connection& connection) = 0;
    virtual void onListening(Connection& connection) = 0;
    // One of the client's own processes asks for a link, or asks again for the one it has.
    virtual void onConnectRequest(const std::string& name, std::shared_ptr<const PeerProcess> process) = 0;
    virtual void onData(Connection& connection, const std::string& json) = 0;
    // The sender has waited until the data was here.
    virtual void onSyncData(Connection& connection, const std::string& json) = 0;
};

// A link between two processes over their inboxes, or the listener that the other processes ask for a link.
// Both ends say hello and goodbye, and ask each other every few seconds whether they are still there. An
// inbox stays when its process has ended, so the process is watched, too.
class Connection final : public common::Delegate<IConnectionDelegate>, private IAsynchronousDataLinkClient {
public:
    using Result = DataLink::Result;

    static std::unique_ptr<Connection> create(IConnectionDelegate& owner,
                                              std::shared_ptr<AsynchronousDataLink> dataLink,
                                              common::ITaskScheduler& scheduler);
    // The link that another process has asked the listener for.
    static std::unique_ptr<Connection> accept(IConnectionDelegate& owner,
                                              std::shared_ptr<AsynchronousDataLink> dataLink,
                                              common::ITaskScheduler& scheduler, const std::string& peerName,
                                              std::shared_ptr<const PeerProcess> peer);
    ~Connection() override;

    // Asks until the other process answers or ends. The delegate hears the outcome.
    void connect(const std::string& name);
    // Tells the other process at once.
    void disconnect();
    void listen();
    Result send(const std::string& json);
    // Returns when the other process has taken the text.
    bool sendSync(const std::string& json);
    // Whether this is a working link to this process. Its request then counts as a sign of life.
    bool isLinkTo(const PeerProcess& process);
    std::string localName() const { return _dataLink->name(); }
    // Empty while there is no link.
    std::string peerName() const { return _peerName; }

private:
    using Clock = std::chrono::steady_clock;
    using Actor = common::Actor<Connection>;

    // What this process asks for. The other process sends the commands in Command.h.
    struct RequestConnect {
        std::string name;
    };
    struct RequestListen {};
    struct RequestDisconnect {};
    struct RequestSend {
        std::string json;
    };
    struct RequestSendSync {
        std::string json;
    };
    struct SyncData {
        std::string json;
    };
    struct Timer {};
    struct PeerEnded {};

    Connection(IConnectionDelegate& owner, std::shared_ptr<AsynchronousDataLink> dataLink,
               common::ITaskScheduler& scheduler);

    void stateDisconnected(Actor& actor, bool notify);
    void stateConnecting(Actor& actor);
    void stateConnected(Actor& actor);
    void stateDisconnecting(Actor& actor);
    void stateListening(Actor& actor);

    void accepted(const std::string& from);
    template <typename Message>
    void keepForConnected();
    void answer(const protocol::ConnectTo& request);
    void keepAlive();

    // IAsynchronousDataLinkClient
    void onReceive(const ReceivedCommand& received) override;
    void onSyncReceive(const ReceivedCommand& received) override;
    void onTick() override;

    bool isForUs(const ReceivedCommand& received) const;
    void setPeerName(const std::string& name);
    Result tell(const std::string& to, const protocol::Command& command);
    Result tellPeer(const protocol::Command& command) { return tell(_peerName, command); }

    const std::shared_ptr<AsynchronousDataLink> _dataLink;
    const std::unique_ptr<common::ILogger> _logger;
    std::string _peerName;
    std::shared_ptr<const PeerProcess> _peer;
    bool _isListener = false;
    // There is a link, or the actor is about to begin with it.
    bool _isOpen = false;

    // When the state has begun, and when it repeats its question.
    Clock::time_point _since;
    Clock::time_point _next;
    // When the other process has said something last.
    Clock::time_point _heardAt;
    // Commands that have come right behind the acceptance.
    std::deque<std::function<void()>> _early;

    Actor _actor;
};

} // namespace interprocess
