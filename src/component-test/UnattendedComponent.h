#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>

#include <rapidjson/document.h>

#include "common/logging/Logger.h"
#include "component-test/Servers.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace componenttest {

// Plays the servers and the user at the tray icon for an agent, while the client's own processes run. It
// remembers the reports of the agent's processes, and its messages to the servers.
//
// Used on the test's thread. Events arrive on other threads.
class UnattendedComponent final : private interprocess::IIpcControllerClient {
public:
    using Kind = helper::ApplicationType;
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    // Runs a function on the main thread and waits for its end.
    using OnMainThread = std::function<void(const std::function<void()>&)>;

    // `type` is the kind of the agent's main process: with or without a connection to the servers.
    UnattendedComponent(Kind type, interprocess::IIpcController& ipcController, OnMainThread onMainThread,
                        const Servers& servers);
    ~UnattendedComponent() override;

    // -- Actions. Those that send return whether the message was sent.
    void start();
    bool sendUninstallYourself();
    bool sendUpdateYourself(const std::string& version = "9.0.0.0");
    bool sendReconnectCommand(const std::string& url);
    bool sendStartSession(bool forced = false);
    bool storeCredentials();
    bool revokeCredentials();
    bool sendUninstallAsCustomer();
    bool joinSession(const std::string& pinCode);
    bool sendIpcMessage(const Kind& to, bool sync, const IpcMessage& message);
    // Whether the servers answer. Their connections stay open.
    void setBackendOnline(bool isOnline);
    void resetState(bool now);
    void resetIpcState(bool now);

    // Makes the processes connect to this one, now and after a restart.
    void connect();

    // Queries
    bool isIpcConnected() const;
    bool isIpcDisconnected() const;
    bool isComponentAlive() const;
    bool isComponentReportingToBackend() const { return _backendReportCount > 0; }
    // There is no description of what this must check.
    bool areAllPermissionsGranted() const { return true; }
    bool wasConnectionRequested() const { return connectionRequested; }
    bool isConnectedTo(const std::string& url) const;
    bool wasUpdateSent() const { return updateSent; }
    bool checkUpdateRequested() const { return _updateRequested; }
    bool checkCredentialsArrived() const { return _credentialsArrived; }
    bool checkIfUnattendedErrorOccurredAndResetIt() { return _unattendedErrorOccurred.exchange(false); }
    // Returns whether an update has left its mark, and removes the mark.
    bool wasUpdateExecuted() const;
    bool hasUpdateMark() const;

    // The servers' message that tells the agent to update itself.
    IpcMessage updateMessage() const;

    // Handles an event of the servers.
    void onServersEvent(const rapidjson::Value& event);

    // A test clears these before the step that must set them.
    std::atomic<bool> connectionRequested = false;
    std::atomic<bool> updateSent = false;

private:
    using Clock = std::chrono::steady_clock;

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;

    template <typename Record>
    bool sendAsServer(const Record& command, bool isSync);
    bool isConnected(Kind kind) const;
    void logConnections() const;

    mutable common::Logger _logger;
    interprocess::IIpcController& _ipcController;
    const Kind _type;
    const Kind _ui;
    const OnMainThread _onMainThread;
    const Servers& _servers;

    std::atomic<bool> _isBackendOnline = true;
    std::atomic<bool> _updateRequested = false;
    std::atomic<bool> _unattendedErrorOccurred = false;
    std::atomic<bool> _credentialsArrived = false;
    std::atomic<bool> _componentsConnected = false;
    std::atomic<int> _backendReportCount = 0;
    mutable std::mutex _mutex;
    // With the id of each process. The connection reports the end of a process only seconds later.
    std::map<Kind, std::uint32_t> _connectedApplications;
    Clock::time_point _lastHeartbeat{};
    std::string _connectionUrl;
};

} // namespace componenttest
