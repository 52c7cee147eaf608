#pragma once

#include <memory>

#include "agent/IUpdateController.h"
#include "agent/helpers/IExternalFeatureModuleController.h"
#include "agent/helpers/IRemoteExecutionController.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"

class IQtNetworkPlugin;

namespace solvane::unattended {

// The agent's helper programs: the runner does one job for a technician and ends, the modules run as long as
// the agent. The agent downloads them from the servers. They run with its rights, so they need its signer.
struct Helpers {
    std::unique_ptr<IUpdateController> runnerUpdates;
    std::unique_ptr<IExternalFeatureModuleController> modules;
    std::unique_ptr<IRemoteExecutionController> runner;
};

// The arguments must outlive the helpers.
Helpers makeHelpers(common::ITaskScheduler& scheduler, common::IParams& params, IQtNetworkPlugin& platform);

} // namespace solvane::unattended
