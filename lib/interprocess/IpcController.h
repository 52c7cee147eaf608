#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/logging/ILogger.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/HostPriorities.h"
#include "interprocess/IIpcController.h"
#include "interprocess/queues/AsynchronousDataLink.h"
#include "interprocess/queues/Connection.h"

namespace interprocess {

// The links over message queues, for computers on which local sockets don't work. Two processes have a link
// when one of them has asked for it.
class IpcController final : public IIpcController, private IConnectionDelegate {
public:
    IpcController(std::string applicationName, std::string installationId, common::ITaskScheduler& scheduler,
                  std::unique_ptr<common::ILogger> logger,
                  helper::ApplicationType guest = helper::ApplicationType::None);
    ~IpcController() override;

    // IIpcController
    bool start() override;
    // Also refuses a text that is too long for a queue.
    bool send(const helper::ApplicationType& to, const std::string& json) override;
    void connectToService(const std::string& name) override;
    void disconnectApplication(const helper::ApplicationType& application, bool now) override;
    bool sendSync(const helper::ApplicationType& to, const std::string& json) override;
    void disable() override;

    // Stoppable
    bool stop() override;

private:
    using Kind = helper::ApplicationType;
    using Clock = std::chrono::steady_clock;

    struct Peer {
        std::unique_ptr<Connection> connection;
        bool isConnected = false;
        // This process has asked for the link.
        bool isWanted = false;
        Clock::time_point nextAttempt;
        // When the observers hear that the link is missing, unless it comes back first.
        Clock::time_point nextNotice = Clock::time_point::max();
        // A text leaves this list once it lies in the other process's inbox, so none is lost or sent twice.
        std::deque<std::string> waiting;
        // The process that has asked for a link last.
        DWORD process = 0;
    };

    Peer* find(const Connection& connection);
    void retire(Peer& peer);
    // Returns the outcome of the last text, or Sent when none waits.
    DataLink::Result sendWaiting(Peer& peer);

    // Looks after the links for as long as one is missing, or a text has no room in an inbox.
    void work();
    void lookAfter(std::int64_t milliseconds);
    void look();
    void mend(Kind kind, Peer& peer);

    template <typename Method, typename... Arguments>
    void tell(Method method, const Arguments&... arguments) {
        if (!_isDisabled) notify(method, arguments...);
    }
    template <typename Method>
    void tellMessage(Method method, const Connection& connection, const std::string& envelope);
    void push(std::function<void()> task);

    // IConnectionDelegate
    void onDisconnected(Connection& connection) override;
    void onConnected(Connection& connection) override;
    void onListening(Connection& connection) override;
    void onConnectRequest(const std::string& name, std::shared_ptr<const PeerProcess> process) override;
    void onData(Connection& connection, const std::string& envelope) override;
    void onSyncData(Connection& connection, const std::string& envelope) override;

    const HostPriorities _participants;
    const std::string _name;
    const std::string _installationId;
    common::ITaskScheduler& _scheduler;
    const std::unique_ptr<common::ILogger> _logger;
    const std::unique_ptr<common::ITaskQueue> _queue;
    std::shared_ptr<AsynchronousDataLink> _dataLink;
    std::unique_ptr<Connection> _listener;
    std::map<Kind, Peer> _peers;
    // Kept until the next task, since they may be in the middle of a call.
    std::vector<std::unique_ptr<Connection>> _retired;
    bool _isWorking = false;
    bool _isDisabled = false;
};

} // namespace interprocess
