#pragma once

#include <functional>
#include <memory>
#include <string>
#include <tuple>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IpcMessage.h"
#include "session/ISessionController.h"

namespace solvane::service {

// Tells the remote control what happens in the session that concerns it. Its answers take another way,
// through the service application.
class RcController final : private ISessionControllerClient {
public:
    using Router = std::function<void(const interprocess::ipcmessages::IpcMessage& message)>;

    // The session must outlive the object.
    RcController(ISessionController& session, common::ITaskScheduler& scheduler, Router router);
    ~RcController() override;

    // To a remote control that has just been made. It hears what it has missed: the proxy, and the questions
    // that the customer has not answered yet.
    void startRemoteControl(bool permissionsGranted);
    // Out of the customer's sight it rests as on hold.
    void setCustomerThere(bool isThere);

private:
    // ISessionControllerClient
    void onSessionControllerConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                                      const std::string& proxyUser,
                                      const std::string& proxyPassword) override;
    void onSessionControllerMediaMessage(const std::string& signal) override;
    void onSessionControllerPickedUp() override;
    void onSessionControllerHold() override;
    void onSessionControllerPauseRcRequested() override;
    void onSessionControllerResumeRcRequested() override;
    void onSessionControllerResetRcPauseRequested() override;
    void onSessionControllerScreenShare(ScreenShareState state) override;
    void onSessionControllerForcePasteRequest() override;
    void onSessionControllerInputFailStateRequest() override;
    void onSessionControllerStartScreenBlanking() override;
    void onSessionControllerStopScreenBlanking() override;

    void sendProxy();
    void tellConsoleState();

    ISessionController& _session;
    common::Logger _logger{"RcController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    const std::unique_ptr<common::ITaskQueue> _queue;
    const Router _router;
    interprocess::ipcmessages::ProxyInfo _proxy;
    int _pauses = 0;
    bool _isPickedUp = false;
    bool _isCustomerThere = true;
};

} // namespace solvane::service
