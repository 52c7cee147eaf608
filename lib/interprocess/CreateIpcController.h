#pragma once

#include <memory>
#include <string>

#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IIpcController.h"
#include "qt-platform/IIpcQtSocketPlugin.h"

namespace interprocess {

// This process's links to the client's other processes: over local sockets or message queues, as the
// parameters say. HostPriorities.h tells what a guest is.
std::unique_ptr<IIpcController> createIpcController(const std::string& name, const common::IParams& params,
                                                    common::ITaskScheduler& scheduler,
                                                    IIpcQtSocketPlugin* socketPlugin,
                                                    helper::ApplicationType guest);

} // namespace interprocess
