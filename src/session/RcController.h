#pragma once

#include <functional>
#include <string>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "interprocess/IpcMessage.h"
#include "session/ISessionController.h"

namespace solvane::service {

// Tells the remote control what happens in the session. The answers come to ServiceApplication.
class RcController final : private ISessionControllerClient {
public:
    using Router = std::function<void(const interprocess::ipcmessages::IpcMessage& message)>;

    // The session must outlive the object.
    RcController(ISessionController& session, Router router);
    ~RcController() override;

    // Tells a new remote control how to reach the network, and then starts it.
    void startRemoteControl();

private:
    // ISessionControllerClient
    void onSessionControllerConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                                      const std::string& proxyUser,
                                      const std::string& proxyPassword) override;
    void onSessionControllerMediaMessage(const std::string& signal) override;
    void onSessionControllerPickedUp() override;
    void onSessionControllerHold() override;
    void onSessionControllerForcePasteRequest() override;
    void onSessionControllerInputFailStateRequest() override;
    void onSessionControllerStartScreenBlanking() override;
    void onSessionControllerStopScreenBlanking() override;

    void sendProxy();

    ISessionController& _session;
    common::Logger _logger{"RcController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    const Router _router;
    interprocess::ipcmessages::ProxyInfo _proxy;
};

} // namespace solvane::service
