#pragma once

#include <memory>

#include "application/Application.h"
#include "common/events/EventBus.h"
#include "common/logging/Logger.h"

namespace common {

// What runs in both main processes until they have their sessions: it opens the link to the backend and keeps
// it, obeys the process checker, and ends in an orderly way.
class MainApplication : public Application,
                        private IConnectionControllerDelegate,
                        private interprocess::IIpcControllerClient {
public:
    MainApplication(Arguments arguments, ITaskScheduler& scheduler, IParams& params, QtCorePlatform& platform,
                    std::unique_ptr<IConnectionController> connectionController);
    ~MainApplication() override;

    bool start() override;
    void quit() override;

private:
    void uninstall();

    // IConnectionControllerDelegate
    void onConnected(const std::string& proxyHost, std::uint16_t proxyPort, const std::wstring& proxyUser,
                     const std::wstring& proxyPassword) override;
    void onDisconnected(bool willReconnect, bool fatalError) override;
    void onMessage(const Bytes& message) override;
    void onProxyAuthenticationRequired(const std::string& proxy) override;

    // IIpcControllerClient
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    Logger _logger;
    ITaskScheduler& _scheduler;
    const std::unique_ptr<ITaskQueue> _taskQueue;
    const std::unique_ptr<IConnectionController> _connectionController;
    const std::unique_ptr<interprocess::IIpcController> _ipcController;
    events::IEventBus::Connection _sessionChanges;
    bool _isQuitting = false;
};

} // namespace common
