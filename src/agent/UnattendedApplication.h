#pragma once

#include <functional>
#include <memory>

#include "agent/ISessionControllerDelegate.h"
#include "agent/IUserInterfaceController.h"
#include "agent/RemoteSession.h"
#include "application/Application.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "interprocess/IpcMessageHandlers.h"
#include "interprocess/launch/IProcessManager.h"

namespace solvane::unattended {

class SessionController;

// The agent's main process: it keeps the link to the servers and runs the technicians' sessions, one at a
// time.
//
// With "Offline" it is the customer's application: it has no link, and a session begins when the customer
// types its PIN.
class UnattendedApplication final : public common::Application,
                                    private interprocess::IIpcControllerClient,
                                    private ISessionControllerDelegate {
public:
    UnattendedApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                          QtCorePlatform& platform,
                          const std::shared_ptr<extension::EventLoopEnvironment>& environment,
                          common::ISafeStore& safeStore,
                          std::unique_ptr<common::IConnectionController> connectionController);
    ~UnattendedApplication() override;

    // Also goes on with a session that the last agent has left in the work folder.
    bool start() override;
    void finishStopping() override;
    void onLocalSocketMessage(const std::string& error) override;

private:
    using StopReason = common::UnattendedStopReason;

    void reportStart();
    void checkPublicKey();
    void addMessages();
    void makeLink(std::unique_ptr<common::IConnectionController> connectionController);
    // Asks the user for the passwords of proxies. During a session, the session does.
    void answerProxies();
    void setSessionIsRunning(bool isRunning);
    void giveWayToService();

    // Stops the link and the session, and then calls letGo().
    void quit(const StopReason& reason);
    void letGo();
    void push(std::function<void()> task, std::int64_t delayMs = 0);

    // ISessionControllerDelegate
    void sessionControllerStopped(const StopReason& reason) override;
    bool startRemoteSession() override { return _session.start(); }
    void stopRemoteSession() override {
        _session.stop(common::AttendedStopReasonType::ForcedSessionTakeover);
    }

    // IIpcControllerClient
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override {
        _messages.handle(from, json, _logger);
    }

    common::Logger _logger{"Unattended"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    common::ITaskScheduler& _scheduler;
    QtCorePlatform& _platform;
    common::ISafeStore& _safeStore;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    const bool _isOffline;
    const std::unique_ptr<interprocess::IIpcController> _ipcController;
    const std::unique_ptr<interprocess::IProcessManager> _processManager;
    interprocess::IpcMessageHandlers _messages;
    std::unique_ptr<IUserInterfaceController> _tray;
    std::unique_ptr<SessionController> _link;
    RemoteSession _session;

    StopReason _stopReason;
    bool _isQuitting = false;
    bool _hasLetGo = false;
};

} // namespace solvane::unattended
