#include "agent/helpers/Helpers.h"

#include "agent/ApiEndpointCalls.h"
#include "agent/helpers/ExternalFeatureModuleController.h"
#include "agent/helpers/RemoteExecutionController.h"
#include "agent/helpers/RemoteExecutionUpdateController.h"
#include "common/params/Parameters.h"
#include "connection/Downloader.h"

namespace solvane::unattended {

Helpers makeHelpers(common::ITaskScheduler& scheduler, common::IParams& params, IQtNetworkPlugin& platform) {
    const auto makeDownloader = [&](const char* queue) {
        return common::Downloader::create(scheduler.createTaskQueue(queue), platform);
    };
    const auto makeUnzipController = [&](const char* queue) {
        return std::make_unique<UnzipController>(scheduler.createTaskQueue(queue));
    };
    Helpers helpers;
    helpers.runnerUpdates = std::make_unique<RemoteExecutionUpdateController>(
        scheduler.createTaskQueue("RemoteExecutionUpdateController"),
        makeDownloader("RemoteExecutionUpdateDownloader"),
        makeUnzipController("UnattendedUpdaterUnzipController"));
    helpers.modules = std::make_unique<ExternalFeatureModuleController>(
        scheduler.createTaskQueue("ExternalFeatureModuleController"),
        makeDownloader("ExternalModuleUpdateController"), std::make_unique<ApiEndpointCalls>(platform),
        makeUnzipController("ExternalModuleUnzipController"), params, scheduler.mainLoop());
    helpers.runner =
        std::make_unique<RemoteExecutionController>(scheduler.createTaskQueue("RemoteExecutionController"),
                                                    scheduler.mainLoop(), params.getValue(param::CompanyId));
    return helpers;
}

} // namespace solvane::unattended
