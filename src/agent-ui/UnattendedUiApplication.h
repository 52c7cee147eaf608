#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "agent-ui/Controller.h"
#include "agent-ui/Uninstaller.h"
#include "common/events/EventBus.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/IQtPlatform.h"
#include "system/ProcessMutex.h"

namespace solvane::unattended {

// The process with the agent's icon in the tray of the user who is signed in. It ends without the agent.
class UnattendedUiApplication final : private interprocess::IIpcControllerClient {
public:
    // All must outlive the object.
    UnattendedUiApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                            IUnattendedUiProvider& provider, IQtPlatform& platform, Uninstaller& uninstaller);
    ~UnattendedUiApplication() override;

    // False when another process is the tray of this installation.
    bool start();

private:
    using Clock = std::chrono::steady_clock;

    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;

    void quit();
    void connectToAgent();
    void letGo();

    common::Logger _logger{"UnattendedUi"};
    common::ITaskScheduler& _scheduler;
    common::IParams& _params;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    IUnattendedUiProvider& _provider;
    IQtPlatform& _platform;
    std::optional<common::ProcessMutex> _instance;
    Uninstaller& _uninstaller;
    const helper::ApplicationType _agent;
    std::unique_ptr<interprocess::IIpcController> _ipcController;
    std::unique_ptr<Controller> _controller;
    common::events::IEventBus::Connection _endOfSession;
    Clock::time_point _agentLost = Clock::now();
    bool _isAgentConnected = false;
    bool _isQuitRequested = false;
};

} // namespace solvane::unattended
