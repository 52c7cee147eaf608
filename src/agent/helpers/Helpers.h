#pragma once

#include <memory>

#include "agent/IUpdateController.h"
#include "agent/helpers/IExternalFeatureModuleController.h"
#include "agent/helpers/IRemoteExecutionController.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"

class IQtNetworkPlugin;

namespace solvane::unattended {

// The programs that the agent has beside itself: a runner, which does one job for a technician and ends, and
// modules, which run as long as the agent. Both are fetched from the servers, run with the agent's rights on
// a computer that nobody watches, and start only if they are whole and our signer's.
struct Helpers {
    std::unique_ptr<IUpdateController> runnerUpdates;
    std::unique_ptr<IExternalFeatureModuleController> modules;
    std::unique_ptr<IRemoteExecutionController> runner;
};

// All arguments outlive the helpers.
Helpers makeHelpers(common::ITaskScheduler& scheduler, common::IParams& params, IQtNetworkPlugin& platform);

} // namespace solvane::unattended
