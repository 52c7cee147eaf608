#pragma once

#include <memory>

#include "common/events/FiniteStateMachine.h"
#include "common/logging/ILogger.h"
#include "common/tasks/ITaskQueue.h"
#include "connection/IConnection.h"
#include "connection/IConnectionController.h"

namespace common {

// Reconnects after growing, partly random pauses, and changes to a fallback address after repeated failures.
// The state machine runs only in tasks of the controller's own queue.
class ConnectionController
    : public IConnectionController,
      private IConnectionDelegate,
      private FiniteStateMachineDelegate<ConnectionController, IConnectionController::State,
                                         IConnectionController::Event> {
public:
    ConnectionController(std::unique_ptr<ITaskQueue> taskQueue, std::unique_ptr<IConnection> connection,
                         std::unique_ptr<ILogger> logger);
    ~ConnectionController() override;

    // IConnectionController
    void start(const std::string& url) override;
    void stop() override;
    void restart() override;
    bool wasRefused() const override { return _connection->wasRefused(); }
    void sendMessage(const Bytes& message, Completion completion) override;
    bool isBehind() const override { return _connection->isBehind(); }
    void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                             const std::wstring& password) override;
    void setHeader(const std::string& name, const std::string& value) override;
    void resetBackoff() override { _backoffExponent = 0; }
    void setSecondaryAndFallbackUrls(const std::string& secondary, const std::string& fallback) override;
    void requestStart(std::int32_t seconds) override;

private:
    using Machine = FiniteStateMachine<ConnectionController, State, Event>;

    // IConnectionDelegate
    void onConnected(const std::string& proxyHost, std::uint16_t proxyPort, const std::wstring& proxyUser,
                     const std::wstring& proxyPassword) override;
    void onDisconnected(DisconnectReason reason) override;
    void onMessage(const Bytes& message) override;
    void onProxyAuthenticationRequired(const std::string& proxy) override;

    // FiniteStateMachineDelegate
    void onStateChange(Machine*, const State& from, const State& to) override;
    void onWillDoEvent(Machine*, const State& state, const Event& event) override;
    void onDropEvent(Machine*, const State& state, const Event& event) override;

    // The actions of the state machine. Each returns the next state.
    State onDisconnectedStart(std::string url);
    State onDisconnectedStop();
    State onConnectingConnected(std::string proxyHost, std::uint16_t proxyPort, std::wstring proxyUser,
                                std::wstring proxyPassword);
    State onLinkLost(DisconnectReason reason);
    State onLinkStop();
    State onRestart();
    State onRestartingStop();
    State onStoppingDisconnected(DisconnectReason reason);
    State deliver(Bytes message);
    State send(Bytes message, Completion completion);
    State refuse(Bytes message, Completion completion);

    template <typename... Arguments>
    void post(Event event, Arguments... arguments);
    std::int32_t nextBackoffSeconds();

    const std::unique_ptr<ILogger> _logger;
    std::unique_ptr<IConnection> _connection;
    const std::unique_ptr<ITaskQueue> _taskQueue;
    Machine _machine;

    // The address of the current or the last attempt.
    std::string _url;
    std::string _secondaryUrl;
    std::string _fallbackUrl;
    std::uint32_t _secondaryFailures = 0;
    std::uint32_t _backoffExponent = 0;
    std::uint32_t _lastStartRequest = 0;
    bool _isClosing = false;
};

} // namespace common
