#pragma once

#include <memory>

#include "application/Application.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IpcMessageHandlers.h"
#include "interprocess/launch/IProcessManager.h"
#include "remote-control/IRCApplication.h"
#include "session/ClientDesktop.h"
#include "session/CrashCollector.h"
#include "session/CtrlAltDel.h"
#include "session/CustomersWindows.h"
#include "session/Diagnostics.h"
#include "session/DirectFoundationLogSender.h"
#include "session/Elevation.h"
#include "session/LoginController.h"
#include "session/RcController.h"
#include "session/RebootController.h"
#include "session/SessionController.h"
#include "session/SessionInitializer.h"
#include "session/SessionParams.h"
#include "session/SystemInfo.h"
#include "session/UiController.h"
#include "session/UnattendedInstaller.h"
#include "session/files/FileManager.h"
#include "system/SessionStore.h"

namespace network {
class INetworkConnectivity;
}

namespace solvane::service {

// The main process of a session, from the PIN to the end. It makes the objects that take part in the session,
// connects them, and ends the process as the reason for the session's end demands.
//
// For a new task, write a class that observes the session, and make it a member here. For a new message from
// another process, add a row to addMessages.
class ServiceApplication final : public common::Application,
                                 public common::IApplicationDelegate,
                                 private ISessionControllerClient,
                                 private interprocess::IIpcControllerClient {
public:
    ServiceApplication(common::ITaskScheduler& scheduler, common::IParams& params, QtCorePlatform& platform,
                       const std::shared_ptr<extension::EventLoopEnvironment>& environment,
                       common::ISafeStore& safeStore,
                       std::unique_ptr<common::IConnectionController> connectionController,
                       SessionHost host = SessionHost::Own);
    ~ServiceApplication() override;

    // Goes on with the session that the parameters name, or asks for the one that the PIN opens.
    bool start() override;
    void onLocalSocketMessage(const std::string& error) override;
    // For the agent, which hears of the end through its delegate.
    void stopSession(common::AttendedStopReasonType type) { _session.stopSession(type); }
    // By the session's servers.
    bool isAccepted() const { return _session.isAccepted(); }
    // The session has stopped to begin anew, and another technician comes instead. They must not find the
    // customer's password.
    void giveUp() {
        _loginController.onSessionControllerDone(
            StopReason(common::AttendedStopReasonType::ForcedSessionTakeover));
    }

    // IApplicationDelegate, for the remote control.
    void sendMessage(helper::ApplicationType from, helper::ApplicationType to,
                     const std::string& json) override;

private:
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    using StopReason = common::AttendedStopReason;

    void reportStart();
    void setProxyHandlers(network::INetworkConnectivity& ownConnectivity);
    void addMessages();
    void addRemoteControlReports();
    void onFatalError(interprocess::ipcmessages::FatalError error);
    void onDisplayChanged(const interprocess::ipcmessages::DisplayChanged& change);
    void initSession();
    void onNoSession();
    void createRemoteControlApplication();
    void sendToRemoteControl(const IpcMessage& message);
    void endRemoteControl();
    void takeLeave(bool hasSession);
    void quit(StopReason reason);
    void finish(const StopReason& reason);
    void tellAgent(const StopReason& reason, bool isRestarting);

    // ISessionControllerClient
    void onSessionControllerRemoteControlRequested() override { createRemoteControlApplication(); }
    void onSessionControllerStopping(const StopReason& reason) override;
    void onSessionControllerDone(const StopReason& reason) override;

    // IIpcControllerClient
    void onIpcListening(const std::string& ownName) override;
    void onIpcClientConnected(const std::string& name) override;
    void onIpcLinkLost(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    common::Logger _logger{"ServiceApp"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    common::ITaskScheduler& _scheduler;
    QtCorePlatform& _platform;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    SessionParams _sessionParams;
    // With the parameters that the technician has set by "/diag" for this process.
    common::ProcessParams _diagnosedParams;
    common::SessionStore _answers, _chat;
    consent::TechnicianRights _rights;
    const std::unique_ptr<interprocess::IIpcController> _ipcController;
    const std::unique_ptr<interprocess::IProcessManager> _processManager;
    interprocess::IpcMessageHandlers _messages;
    FileManager _fileManager;
    SessionController _session;
    DirectFoundationLogSender _logSender;
    // Also takes a password that the customer types after the session has begun without it.
    std::unique_ptr<SessionInitializer> _initializer;
    std::shared_ptr<rc::IRCApplication> _remoteControl;
    RcController _rcController;
    CustomersWindows _customersWindows;
    // The latest change, for new windows.
    interprocess::ipcmessages::DisplayChanged _displayChange;
    UiController _uiController;
    Diagnostics _diagnostics;
    Elevation _elevation;
    CtrlAltDelPage _ctrlAltDel;
    SystemInfo _systemInfo;
    RebootController _rebootController;
    LoginController _loginController;
    UnattendedInstaller _unattendedInstaller;
    ClientDesktop _clientDesktop;
    CrashCollector _crashCollector;
    // No new remote control starts from then on.
    bool _isQuitting = false;
};

} // namespace solvane::service
