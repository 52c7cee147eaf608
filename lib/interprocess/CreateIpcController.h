#pragma once

#include <memory>
#include <string>

#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IIpcController.h"
#include "qt-platform/IIpcQtSocketPlugin.h"

namespace interprocess {

// Over local sockets or message queues, as the parameters say. A guest is one more kind of process that may
// link, see HostPriorities.h.
std::unique_ptr<IIpcController> createIpcController(const std::string& name, const common::IParams& params,
                                                    common::ITaskScheduler& scheduler,
                                                    IIpcQtSocketPlugin* socketPlugin,
                                                    helper::ApplicationType guest);

} // namespace interprocess
