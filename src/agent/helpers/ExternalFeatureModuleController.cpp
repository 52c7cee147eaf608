#include "agent/helpers/ExternalFeatureModuleController.h"

#include <chrono>
#include <utility>

#include "agent/helpers/ExternalFeatureModule.h"
#include "agent/helpers/VersionFolder.h"
#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"

namespace solvane::unattended {

namespace fs = std::filesystem;
namespace tags = common::metrics::tags;
using State = ExternalFeatureModule::FeatureModuleState;

namespace {

constexpr std::chrono::hours onceADay{24};
constexpr int retryMinutes = 20;

} // namespace

struct ExternalFeatureModuleController::Kind {
    FeatureModuleType type;
    // Of the module and of its folder.
    const char* name;
    // The parameters with the address of the packages and the installed version.
    const param::Text& url;
    const param::Text& version;
    // A computer with this parameter has the module.
    const param::Text& needed;
};

const ExternalFeatureModuleController::Kind ExternalFeatureModuleController::kinds[] = {
    {FeatureModuleType::AlertsModule, "AlertsModule", param::AlertsModuleUrl, param::AlertsModuleVersion,
     param::AlertsModuleUrl},
    {FeatureModuleType::PatchManagementModule, "PatchManagementModule", param::PatchManagementModuleUrl,
     param::PatchManagementModuleVersion, param::PatchManagementModuleUrl},
    {FeatureModuleType::AntivirusModule, "AntivirusModule", param::AntivirusModuleUrl,
     param::AntivirusModuleVersion, param::AntivirusModuleVersion},
};

ExternalFeatureModuleController::ExternalFeatureModuleController(
    std::unique_ptr<common::ITaskQueue> queue, std::unique_ptr<common::IDownloader> downloader,
    std::unique_ptr<IApiEndpointCalls> calls, std::unique_ptr<UnzipController> unzipController,
    common::IParams& params, common::IMainLoop& loop)
    : _params(params),
      _loop(loop),
      _worker(std::move(queue)),
      _token(params, _worker.queue(), _logger,
             [this] {
                 if (hasDelegate()) delegate()->requestToken();
             }),
      _downloader(std::move(downloader)),
      _calls(std::move(calls)),
      _unzipController(std::move(unzipController)) {}

ExternalFeatureModuleController::~ExternalFeatureModuleController() {
    stop();
}

void ExternalFeatureModuleController::start() {
    _logger.info("Starting external feature modules");
    if (_token.resume()) startModules();
}

void ExternalFeatureModuleController::stop() {
    if (!_calls) return;
    _logger.info("Stopping external feature modules");
    // Tell all modules to end before waiting for the first one.
    for (auto& [type, module] : _modules) module->stop({});
    for (auto& [type, module] : _modules) module->finishStopping();
    _modules.clear();
    _downloader.reset();
    _calls.reset();
    _unzipController.reset();
    _worker.queue().finish([] {}, true);
}

void ExternalFeatureModuleController::onTokenReceived(const std::string& token) {
    if (_token.take(token)) startModules();
}

void ExternalFeatureModuleController::startModules() {
    for (const auto& kind : kinds) {
        if (_params.hasValue(kind.needed) && _modules.count(kind.type) == 0) initModule(kind);
    }
}

void ExternalFeatureModuleController::initModule(const Kind& kind) {
    // The parameter may come from the servers or the registry, and name no folder.
    const auto version = _params.getValue(kind.version);
    common::util::createPrivateDirectory(_token.file().parent_path());
    _modules[kind.type] = std::make_unique<ExternalFeatureModule>(
        ExternalFeatureModule::Settings{
            isFolderName(version) ? version : std::string(), kind.name, _params.getValue(param::CompanyId),
            _params.getValue(param::ThingName), _params.getValue(param::publickey), _token.file()},
        _worker, _loop);
    checkForUpdate(kind);
}

void ExternalFeatureModuleController::checkForUpdate(const Kind& kind, std::int64_t delayMs) {
    _worker.queue().push(
        [this, &kind] {
            _logger.info("Check for a new version for %s external feature module", kind.name);
            const auto answer = [this, &kind](bool ok, const Update& update) {
                onUpdateParams(kind, ok, update);
            };
            if (!_calls->requestExternalFeatureModuleUpdateParams(_params.getValue(kind.url), answer))
                answer(false, {});
        },
        delayMs);
}

void ExternalFeatureModuleController::onUpdateParams(const Kind& kind, bool ok, const Update& update) {
    if (ok && update.url.empty())
        return _logger.error("External %s feature module URL is empty, can not execute job!", kind.name);
    const auto version = module(kind).getVersion();
    if (ok && isFolderName(update.version)) {
        if (version == update.version) {
            module(kind).start();
        } else {
            _logger.debug("External %s feature module component needs to be downloaded.", kind.name);
            downloadNewVersion(kind, update);
        }
        return checkForUpdate(kind, std::chrono::milliseconds(onceADay).count());
    }

    logErrorRateLimited(_logger, onceADay,
                        "Requesting ExternalFeatureModuleUpdateParams failed for module: %s.", kind.name);
    if (!version.empty()) {
        _logger.debug("Starting current downloaded external %s feature module", kind.name);
        return module(kind).start();
    }
    logErrorRateLimited(_logger, onceADay,
                        "Could not download external feature module, retrying in %d minutes.", retryMinutes);
    checkForUpdate(kind, retryMinutes * 60'000);
}

void ExternalFeatureModuleController::downloadNewVersion(const Kind& kind, const Update& update) {
    const auto state = module(kind).getState();
    if (state == State::Running) {
        return module(kind).stop([this, &kind, update] { downloadNewVersion(kind, update); });
    }
    // Yesterday's update is still being downloaded or installed.
    if (state == State::Downloading || state == State::Installing) return;
    _logger.info("Downloading new version of %s external feature module. Version: %s", kind.name,
                 update.version.c_str());
    module(kind).setState(State::Downloading);
    report(tags::unattendedExternalFeatureModuleDownloadStarting, kind, update.version);
    _worker.run(
        [this, &kind, version = update.version] {
            return makeDownloadFolder(ExternalFeatureModule::folderOf(kind.name), version, _logger);
        },
        [this, &kind, update](const fs::path& folder) {
            _downloader->download(
                update.url, folder, [this, &kind, update](bool success, const fs::path& package) {
                    if (success && !package.empty()) return install(kind, update.version, package);
                    report(tags::unattendedExternalFeatureModuleDownloadFailed, kind, update.version);
                    startInstalled(kind);
                });
        });
}

void ExternalFeatureModuleController::install(const Kind& kind, const std::string& version,
                                              const fs::path& package) {
    report(tags::unattendedExternalFeatureModuleDownloadSuccessful, kind, version);
    report(tags::unattendedExternalFeatureModuleInstallStarting, kind, version);
    module(kind).setState(State::Installing);
    _unzipController->unzip(
        package, ExternalFeatureModule::folderOf(kind.name) / version,
        ExternalFeatureModule::programOf(kind.name), [this, &kind, version](bool isUnpacked) {
            if (isUnpacked) return onInstalled(kind, version);
            _logger.error("Could not unzip downloaded external %s feature module package.", kind.name);
            report(tags::unattendedExternalFeatureModuleInstallFailed, kind, version);
            startInstalled(kind);
        });
}

void ExternalFeatureModuleController::onInstalled(const Kind& kind, const std::string& version) {
    auto& module = this->module(kind);
    _params.setValue(kind.version, version);
    module.setVersion(version);
    module.setState(State::Installed);
    report(tags::unattendedExternalFeatureModuleInstallSuccessful, kind, version);
    _logger.info("External %s feature module update finished successfully.", kind.name);
    module.start();
}

// Goes on with the present version after an update that has failed.
void ExternalFeatureModuleController::startInstalled(const Kind& kind) {
    auto& module = this->module(kind);
    if (module.getVersion().empty()) {
        module.setState(State::Failed);
        return _logger.error("External %s feature module could not be started", kind.name);
    }
    _logger.warning(
        "External %s feature module could not be installed, try to start with the previously installed "
        "version.",
        kind.name);
    module.setState(State::Installed);
    module.start();
}

void ExternalFeatureModuleController::forwardCommand(const ExternalFeatureModuleCommand& command) {
    _logger.debug("Forwarding command to external %s feature module", command.label.c_str());
    for (const auto& kind : kinds) {
        if (command.moduleName == kind.name && _modules.count(kind.type) != 0)
            return module(kind).sendCommand(command.command);
    }
    _logger.error("Can not forward command, %s external feature module is not initialized.",
                  command.label.c_str());
}

ExternalFeatureModule& ExternalFeatureModuleController::module(const Kind& kind) {
    return *_modules.at(kind.type);
}

void ExternalFeatureModuleController::report(const char* tag, const Kind& kind, const std::string& version) {
    _metrics.report({tag, {{"modulename", kind.name}, {common::metrics::names::version, version}}});
}

} // namespace solvane::unattended
