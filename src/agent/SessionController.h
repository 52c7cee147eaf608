#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "agent/DeviceReporter.h"
#include "agent/IApiEndpointCalls.h"
#include "agent/ISessionControllerDelegate.h"
#include "agent/IUserInterfaceController.h"
#include "agent/QuickView.h"
#include "agent/SelfUpdate.h"
#include "agent/SessionRequests.h"
#include "agent/helpers/Helpers.h"
#include "common/events/Delegate.h"
#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"

namespace solvane::unattended {

// The agent's link to the servers. It signs in, checks with heartbeats that the servers answer, and passes
// their requests on.
//
// Lives on the main thread.
class SessionController final : public common::Delegate<ISessionControllerDelegate>,
                                private common::IConnectionControllerDelegate,
                                private IExternalFeatureModuleControllerDelegate,
                                private interprocess::IIpcControllerClient {
public:
    struct Parts {
        std::unique_ptr<common::IConnectionController> link;
        std::unique_ptr<IApiEndpointCalls> calls;
        std::unique_ptr<IAppletController> applets;
        std::unique_ptr<IUpdateController> updates;
        Helpers helpers;
    };

    // All arguments but the parts must outlive the object.
    SessionController(common::ITaskScheduler& scheduler, common::IParams& params,
                      interprocess::IIpcController& ipcController, IUserInterfaceController& tray,
                      Parts parts);
    ~SessionController() override;

    void start(const std::string& websiteUrl);
    // Closes the link and then calls the delegate. The first reason counts, unless a later one is
    // UninstallRequest.
    void stop(common::UnattendedStopReasonType reason);
    bool isStopping() const { return _stopReason != common::UnattendedStopReasonType::None; }
    // Whether the servers have accepted this device.
    bool isOnline() const { return _isAuthenticated; }
    void reconnect();
    void checkForUpdate() { _update.checkRegularly(); }
    // Connects again when the servers' region is reported as unhealthy.
    void startAwsHealthCheck();
    void sendError(const std::string& message);
    // Takes a QuickView or a QuickViewHistory. Sends nothing if a number is not finite.
    template <typename View>
    void sendQuickView(const View& view) {
        const auto json = toJson(view);
        if (!json.empty()) _connectionController->sendMessage({json.begin(), json.end()}, {});
    }
    void onRemoteSessionStarted();
    void onRemoteSessionEnded();

private:
    using Clock = std::chrono::steady_clock;
    using LinkState = interprocess::ipcmessages::ConnectionStateChanged::State;

    void addMessages();
    // For the next connection.
    void buildConnectionHeader();
    template <typename Record>
    void send(const Record& record);
    void tellTray(LinkState state);
    void handleMessage(const std::string& json);
    // An empty token changes nothing.
    void keepDeviceToken(const std::string& token);
    void onAccepted();
    void beginAnew();
    void startHeartbeats();
    void moveTo(const std::string& url);
    void uninstall();
    void onProxyPassword(const interprocess::ipcmessages::ProxyPasswordResponse& answer);
    void handleSessionChangeEvent(common::SessionChangeEvent change);

    // IConnectionControllerDelegate
    void onConnected(const std::string& proxyHost, std::uint16_t proxyPort, const std::wstring& proxyUser,
                     const std::wstring& proxyPassword) override;
    void onDisconnected(bool willReconnect) override;
    void onMessage(const common::Bytes& message) override;
    void onProxyAuthenticationRequired(const std::string& proxy) override;

    // IExternalFeatureModuleControllerDelegate
    void requestToken() override;

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    common::IParams& _params;
    interprocess::IIpcController& _ipcController;
    IUserInterfaceController& _tray;
    common::Logger _logger{"SessionControllerUnattended"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    const std::unique_ptr<common::IConnectionController> _connectionController;
    const std::unique_ptr<IApiEndpointCalls> _calls;
    const Helpers _helpers;
    DeviceReporter _device;
    SessionRequests _requests;
    SelfUpdate _update;
    interprocess::IpcMessageHandlers _messages;
    common::events::IEventBus::Connection _sessionChanges;

    common::UnattendedStopReasonType _stopReason = common::UnattendedStopReasonType::None;
    bool _hasEnded = false;
    // Grows when a connection opens or ends. Tasks with a lower number are void.
    int _connection = 0;
    bool _isAuthenticated = false;
    // How often in a row the servers have not accepted this device.
    int _refusals = 0;
    Clock::time_point _lastHeartbeat;
};

} // namespace solvane::unattended
