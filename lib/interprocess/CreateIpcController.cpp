#include "interprocess/CreateIpcController.h"

#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "interprocess/IpcController.h"
#include "interprocess/IpcLocalSocketController.h"

namespace interprocess {

std::unique_ptr<IIpcController> createIpcController(const std::string& name, const common::IParams& params,
                                                    common::ITaskScheduler& scheduler,
                                                    IIpcQtSocketPlugin* socketPlugin,
                                                    helper::ApplicationType guest) {
    const auto installationId = params.getValue(param::InstallationId);
    if (!params.getBool(param::IpcOverLocalSocket, true)) {
        return std::make_unique<IpcController>(name, installationId, scheduler,
                                               std::make_unique<common::Logger>("IpcController"), guest);
    }
    return std::make_unique<IpcLocalSocketController>(
        name, installationId, scheduler, socketPlugin,
        std::make_unique<common::Logger>("IpcLocalSocketController"), guest);
}

} // namespace interprocess
