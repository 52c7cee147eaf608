#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "agent/DeviceReporter.h"
#include "agent/IApiEndpointCalls.h"
#include "agent/ISessionControllerDelegate.h"
#include "agent/IUserInterfaceController.h"
#include "agent/SelfUpdate.h"
#include "agent/SessionRequests.h"
#include "agent/SystemInfo.h"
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

// The link that keeps an installed agent within reach, for months. It signs in, watches that the servers are
// really there, and hands what they ask for to whoever does it.
class SessionController final : public common::Delegate<ISessionControllerDelegate>,
                                public ISystemInfoDelegate,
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

    // All but the parts must outlive it.
    SessionController(common::ITaskScheduler& scheduler, common::IParams& params,
                      interprocess::IIpcController& ipcController, IUserInterfaceController& tray,
                      Parts parts);
    ~SessionController() override;

    void start(const std::string& websiteUrl);
    // The first reason counts, unless a later one is to uninstall. The delegate hears when it is done.
    void stop(common::UnattendedStopReasonType reason);
    bool isStopping() const { return _stopReason != common::UnattendedStopReasonType::None; }
    // The servers know who we are.
    bool isOnline() const { return _isAuthenticated; }
    void reconnect();
    void checkForUpdate() { _update.checkRegularly(); }
    // Moves the link when the region that it leads to is not well.
    void startAwsHealthCheck();
    void sendError(const std::string& message);
    void onRemoteSessionStarted();
    void onRemoteSessionEnded();

private:
    using Clock = std::chrono::steady_clock;
    using LinkState = interprocess::ipcmessages::ConnectionStateChanged::State;

    void addMessages();
    void sendQuickView(const std::string& json, const std::string& text);
    // What the link opens with next.
    void buildConnectionHeader();
    template <typename Record>
    void send(const Record& record);
    void tellTray(LinkState state);
    void handleMessage(const std::string& json);
    // Whoever sends none leaves us the one that we have.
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
    void onDisconnected(bool willReconnect, bool fatalError) override;
    void onInterrupted() override;
    void onResumed() override;
    void onMessage(const common::Bytes& message) override;
    void onProxyAuthenticationRequired(const std::string& proxy) override;

    // IExternalFeatureModuleControllerDelegate
    void requestToken() override;

    // ISystemInfoDelegate
    void onQuickView(const vdkcommands::QuickView& view, const std::string& text) override;
    void onQuickViewHistory(const vdkcommands::QuickViewHistory& history) override;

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
    SystemInfo _systemInfo;
    DeviceReporter _device;
    SessionRequests _requests;
    SelfUpdate _update;
    interprocess::IpcMessageHandlers _messages;
    std::vector<common::events::IEventBus::Connection> _subscriptions;

    common::UnattendedStopReasonType _stopReason = common::UnattendedStopReasonType::None;
    bool _hasEnded = false;
    // Grows with each link and each end of one: what belongs to another one is void.
    int _connection = 0;
    bool _isAuthenticated = false;
    // How often in a row the servers have not taken this device's token.
    int _refusals = 0;
    Clock::time_point _lastHeartbeat;
};

} // namespace solvane::unattended
