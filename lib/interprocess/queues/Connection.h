#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "common/logging/ILogger.h"
#include "common/tasks/Actor.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/queues/IAsynchronousDataLink.h"
#include "interprocess/queues/IConnection.h"

namespace interprocess {

// A link between two processes over their inboxes. Both say hello and goodbye, and ask each other every few
// seconds whether they are still there. An inbox stays when its process has ended, so the process is watched,
// too.
class Connection final : public IConnection, private IAsynchronousDataLinkClient {
public:
    static std::unique_ptr<IConnection> create(std::shared_ptr<IAsynchronousDataLink> dataLink,
                                               common::ITaskScheduler& scheduler);
    // The link that another process has asked the listener for.
    static std::unique_ptr<IConnection> accept(std::shared_ptr<IAsynchronousDataLink> dataLink,
                                               common::ITaskScheduler& scheduler, const std::string& peerName,
                                               std::shared_ptr<const PeerProcess> peer);
    ~Connection() override;

    // IConnection
    void connect(const std::string& name, Callback done) override;
    void disconnect() override;
    void listen() override;
    Result send(const std::string& json) override;
    bool sendSync(const std::string& json) override;
    bool isLinkTo(const PeerProcess& process) override;
    std::string localName() const override { return _dataLink->name(); }
    std::string peerName() const override { return _peerName; }

private:
    using Clock = std::chrono::steady_clock;
    using Actor = common::Actor<Connection>;

    // What this process asks for. The other process sends the commands in Command.h.
    struct RequestConnect {
        std::string name;
        Callback done;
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
    struct PingOverdue {};

    Connection(std::shared_ptr<IAsynchronousDataLink> dataLink, common::ITaskScheduler& scheduler);

    void stateDisconnected(Actor& actor, bool notify);
    void stateConnecting(Actor& actor, Callback done);
    void stateConnected(Actor& actor);
    void stateDisconnecting(Actor& actor);
    void stateListening(Actor& actor);

    void accepted(const std::string& from, const Callback& done);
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

    const std::shared_ptr<IAsynchronousDataLink> _dataLink;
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
