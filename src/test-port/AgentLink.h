#pragma once

#include <memory>

#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "system/ApplicationType.h"

namespace testport {

// An agent's link to the servers. The component test hears each address that the agent connects to, and can
// send messages in the servers' name, also while there is no connection.
std::unique_ptr<common::IConnectionController> createAgentLink(common::ITaskScheduler& scheduler,
                                                               QtCorePlatform& platform,
                                                               helper::ApplicationType agent);

} // namespace testport
