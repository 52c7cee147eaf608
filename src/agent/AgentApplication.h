#pragma once

#include "agent/SystemInfo.h"
#include "application/MainApplication.h"

namespace solvane::unattended {

// The unattended main process. So far it keeps its links, and knows its computer.
class AgentApplication final : public common::MainApplication {
public:
    AgentApplication(Arguments arguments, common::ITaskScheduler& scheduler, common::IParams& params,
                     QtCorePlatform& platform,
                     std::unique_ptr<common::IConnectionController> connectionController)
        : MainApplication(std::move(arguments), scheduler, params, platform, std::move(connectionController)),
          _systemInfo(scheduler.createTaskQueue("SystemInfo")) {}

private:
    SystemInfo _systemInfo;
};

} // namespace solvane::unattended
