#pragma once

#include <memory>

#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "system/ApplicationType.h"

namespace testport {

// The link that an agent keeps to the service's servers. The component test hears where it goes, each time,
// and can speak on it for the servers, also to an agent that has no link.
std::unique_ptr<common::IConnectionController> createAgentLink(common::ITaskScheduler& scheduler,
                                                               QtCorePlatform& platform,
                                                               helper::ApplicationType agent);

} // namespace testport
