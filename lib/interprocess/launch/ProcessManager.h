#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "common/events/EventBus.h"
#include "common/logging/Logger.h"
#include "interprocess/launch/ILaunchActor.h"
#include "interprocess/launch/IProcessManager.h"
#include "system/HelperParams.h"
#include "system/Sessions.h"

namespace interprocess {

class ProcessManager final : public IProcessManager,
                             private IIpcControllerClient,
                             private ILaunchActorDelegate {
public:
    ProcessManager(IIpcController& ipcController, common::IParams& params, common::ITaskScheduler& scheduler);
    ~ProcessManager() override;

    // IProcessManager
    bool start(const Applications& applications) override;
    bool addApplication(const Applications& applications) override;

    // Stoppable
    bool stop() override;

private:
    void initWindowsTerminalSessionInfos();
    DWORD getSessionId();
    bool createActors(const Applications& applications);
    // Looks again in a second, while a program is to be started or another user may take the screen.
    void planTick();
    void onTick();
    template <typename Action>
    void forActorsOf(const std::string& name, Action action);

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcLinkLost(const std::string& name) override;

    // ILaunchActorDelegate
    void onApplicationStopped(ILaunchActor& actor) override;
    void onApplicationLaunched(ILaunchActor&) override {}
    void onApplicationRunning(ILaunchActor& actor) override;

    common::Logger _logger{"ProcessManager"};
    IIpcController& _ipcController;
    common::IParams& _params;
    helper::HelperParams _helperParams;
    common::ITaskScheduler& _scheduler;
    const std::unique_ptr<common::ITaskQueue> _queue;
    std::map<helper::ApplicationType, std::unique_ptr<ILaunchActor>> _actors;
    DWORD _sessionId = common::wts::noSession;
    bool _isStarted = false;
    bool _isUserAway = false;
    std::set<helper::ApplicationType> _running;
    // The number of the latest planned look. Older ones are left out.
    int _tick = 0;
    common::events::IEventBus::Connection _sessionChanges;
};

} // namespace interprocess
