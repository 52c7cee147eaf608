#pragma once

#include <map>
#include <memory>

#include "agent/IApiEndpointCalls.h"
#include "agent/helpers/ExternalFeatureModule.h"
#include "agent/helpers/IExternalFeatureModuleController.h"
#include "agent/helpers/ModuleToken.h"
#include "agent/helpers/UnzipController.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"
#include "common/tasks/IMainLoop.h"
#include "connection/IDownloader.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Runs the modules that the parameters name, and asks the servers once a day for a newer version of each. If
// it can't be installed, the present one goes on.
class ExternalFeatureModuleController final : public IExternalFeatureModuleController {
public:
    enum class FeatureModuleType : std::int32_t { AlertsModule = 1, PatchManagementModule, AntivirusModule };

    // The parameters and the loop must outlive the object.
    ExternalFeatureModuleController(std::unique_ptr<common::ITaskQueue> queue,
                                    std::unique_ptr<common::IDownloader> downloader,
                                    std::unique_ptr<IApiEndpointCalls> calls,
                                    std::unique_ptr<UnzipController> unzipController, common::IParams& params,
                                    common::IMainLoop& loop);
    ~ExternalFeatureModuleController() override;

    void start() override;
    void stop() override;
    void forwardCommand(const ExternalFeatureModuleCommand& command) override;
    void onTokenReceived(const std::string& token) override;

private:
    struct Kind;
    using Update = ExternalFeatureModuleUpdateParams;

    static const Kind kinds[];

    void startModules();
    void initModule(const Kind& kind);
    void checkForUpdate(const Kind& kind, std::int64_t delayMs = 0);
    void onUpdateParams(const Kind& kind, bool ok, const Update& update);
    void downloadNewVersion(const Kind& kind, const Update& update);
    void install(const Kind& kind, const std::string& version, const std::filesystem::path& package);
    void onInstalled(const Kind& kind, const std::string& version);
    void startInstalled(const Kind& kind);
    void report(const char* tag, const Kind& kind, const std::string& version);
    ExternalFeatureModule& module(const Kind& kind);

    common::Logger _logger{"ExternalFeatureModuleController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    common::IParams& _params;
    common::IMainLoop& _loop;
    service::Worker _worker;
    ModuleToken _token;
    std::map<FeatureModuleType, std::unique_ptr<ExternalFeatureModule>> _modules;
    // They hold callbacks to this object, so stop() destroys them.
    std::unique_ptr<common::IDownloader> _downloader;
    std::unique_ptr<IApiEndpointCalls> _calls;
    std::unique_ptr<UnzipController> _unzipController;
};

} // namespace solvane::unattended
