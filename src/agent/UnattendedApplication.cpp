#include "agent/UnattendedApplication.h"

#include <chrono>
#include <utility>

#include "agent/ApiEndpointCalls.h"
#include "agent/AppletController.h"
#include "agent/SessionController.h"
#include "agent/UnattendedUpdateController.h"
#include "agent/UserInterfaceController.h"
#include "common/Constants.h"
#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "connection/Downloader.h"
#include "interprocess/IpcMessage.h"
#include "surroundings/Surroundings.h"
#include "system/AgentPrograms.h"
#include "system/Computer.h"
#include "system/CredentialProviderInstaller.h"
#include "system/SystemInformation.h"
#include "text/Text.h"

namespace solvane::unattended {

using namespace interprocess::ipcmessages;
using common::AttendedStopReasonType;
using common::UnattendedStopReasonType;
using helper::ApplicationType;

namespace {

// The process checker ends a process by force that takes 10 seconds.
constexpr std::int64_t longestLeaveMs = 7000;

// Why a session ends if the agent does.
AttendedStopReasonType sessionReason(UnattendedStopReasonType reason) {
    switch (reason) {
        case UnattendedStopReasonType::UninstallRequest:
            return AttendedStopReasonType::CustomerClose;
        case UnattendedStopReasonType::SessionChange:
        // The computer or the Windows service restarts, and the next agent goes on with the session.
        case UnattendedStopReasonType::ProcessCheckerInitiatedStop:
            return AttendedStopReasonType::SessionChange;
        case UnattendedStopReasonType::SignedOut:
            return AttendedStopReasonType::SignOut;
        case UnattendedStopReasonType::SystemShutdown:
            return AttendedStopReasonType::CustomerReboot;
        default:
            return AttendedStopReasonType::Normal;
    }
}

} // namespace

UnattendedApplication::UnattendedApplication(
    common::ITaskScheduler& scheduler, common::IParams& params, QtCorePlatform& platform,
    const std::shared_ptr<extension::EventLoopEnvironment>& environment, common::ISafeStore& safeStore,
    std::unique_ptr<common::IConnectionController> connectionController)
    : Application(params),
      _scheduler(scheduler),
      _platform(platform),
      _safeStore(safeStore),
      _taskQueue(scheduler.createTaskQueue("UnattendedApplication")),
      _isOffline(params.getBool(param::Offline, false)),
      _ipcController(surroundings::createLinks(helper::toString(helper::agentKind(_isOffline)), params,
                                               scheduler, &platform)),
      _processManager(interprocess::IProcessManager::create(*_ipcController, params, scheduler)),
      _session({scheduler, params, platform, environment, safeStore, *_taskQueue, _logger,
                [this] { return _link && _link->isOnline(); }},
               {[this] { _link->onRemoteSessionStarted(); }, [this] { setSessionIsRunning(true); },
                [this] {
                    answerProxies();
                    _link->onRemoteSessionEnded();
                    setSessionIsRunning(false);
                },
                [this] { giveWayToService(); }}) {
    _params.setValue(param::Uuid, text::toUtf8(common::util::getSystemUUID()));
    reportStart();
    addMessages();
    _ipcController->addObserver(this);
    if (!_ipcController->start()) {
        _logger.error("unable to start ipc server");
        quit(UnattendedStopReasonType::InitFailed);
        return;
    }
    _ipcController->connectToService(helper::toString(ApplicationType::ProcessChecker));
    _processManager->start({});
    _tray = std::make_unique<UserInterfaceController>(safeStore, *_ipcController, params);
    if (!_params.hasValue(param::BaseUrl)) _logger.warning("An optional parameter is empty: %s", "BaseUrl");
    checkPublicKey();
    makeLink(std::move(connectionController));
    answerProxies();
    common::CredentialProviderInstaller().install();
}

UnattendedApplication::~UnattendedApplication() {
    letGo();
    _taskQueue->finish([] {}, true);
}

void UnattendedApplication::reportStart() {
    using namespace common::metrics;
    const SystemInformation system;
    _metrics.report({tags::unattendedStarting,
                     {{names::version, common::clientVersion},
                      {names::uuid, _params.getValue(param::Uuid)},
                      {names::hostName, _params.getValue(param::HostName)},
                      {names::osName, text::toUtf8(system.getOsName())},
                      {names::osVersion, text::toUtf8(system.getOsVersion())},
                      {names::serviceName, _params.getValue(param::ServiceName)},
                      {names::language, _params.getValue(param::Lang)},
                      {names::lastUpdateVersion, _params.getValue(param::LastUpdateVersion)},
                      {names::appdataFolder, common::util::getAppDataFolder().string()}}});
    _logger.info("params: '%s'", _params.maskedDump().c_str());
}

// An installer writes the key to the registry. The log tells if it is missing.
void UnattendedApplication::checkPublicKey() {
    const auto path = common::util::agentKey(_params.getValue(param::CompanyId));
    common::util::RegKey key;
    if (RegOpenKeyExA(HKEY_LOCAL_MACHINE, path.c_str(), 0, KEY_READ | KEY_WOW64_64KEY, key.receive()) !=
        ERROR_SUCCESS) {
        _logger.error("Cannot open registry key on path %s", path.c_str());
    } else if (RegQueryValueExW(key.get(), L"PublicKey", nullptr, nullptr, nullptr, nullptr) ==
               ERROR_SUCCESS) {
        return;
    }
    _logger.warning("Public key does not exist.");
}

void UnattendedApplication::addMessages() {
    answerQuestionsForVersion(_messages, *_ipcController);
    _messages.on<QuitRequest>(ApplicationType::ProcessChecker, [this](const QuitRequest&) {
        push([this] { quit(UnattendedStopReasonType::ProcessCheckerInitiatedStop); });
    });
}

void UnattendedApplication::makeLink(std::unique_ptr<common::IConnectionController> connectionController) {
    const auto makeDownloader = [this](const char* queue) {
        return common::Downloader::create(_scheduler.createTaskQueue(queue), _platform);
    };
    SessionController::Parts parts;
    parts.link = std::move(connectionController);
    parts.calls = std::make_unique<ApiEndpointCalls>(_platform);
    parts.applets = std::make_unique<AppletController>(
        _params, _scheduler.createTaskQueue("AppletController"), makeDownloader("AppletDownloader"), *_tray);
    parts.updates =
        std::make_unique<UnattendedUpdateController>(_scheduler.createTaskQueue("UnattendedUpdateController"),
                                                     makeDownloader("UnattendedUpdateDownloader"));
    parts.helpers = makeHelpers(_scheduler, _params, _platform);
    _link =
        std::make_unique<SessionController>(_scheduler, _params, *_ipcController, *_tray, std::move(parts));
    _link->setDelegate(this);
}

// Called on a Qt thread.
void UnattendedApplication::answerProxies() {
    _platform.setProxyCredentialsRequestHandler([this](const std::string& proxy) {
        push([this, proxy] {
            if (_tray) _tray->send(ProxyPasswordRequest{proxy, {}});
        });
    });
}

void UnattendedApplication::setSessionIsRunning(bool isRunning) {
    _tray->send(SessionStateChanged{isRunning});
}

bool UnattendedApplication::start() {
    if (_isQuitting) {
        _logger.info("Init failed, quit has already called.");
        return false;
    }
    if (!_params.getBool(param::NoUpdate, false)) _link->checkForUpdate();
    if (RemoteSession::hasParameters()) _session.start();
    if (_isOffline) {
        _logger.info("Offline unattended mode, applet starter.");
        return true;
    }
    const auto websiteUrl = _params.getValue(param::WebsiteUrl);
    if (websiteUrl.empty()) {
        _logger.error("A required parameter is empty: %s", "WebsiteUrl");
        return false;
    }
    _link->start(websiteUrl);
    return true;
}

// Called on the Qt thread.
void UnattendedApplication::onLocalSocketMessage(const std::string& error) {
    push([this, error] {
        if (!_link) return;
        _link->sendError("EventBlockSenderFailed in UnattendedApplication. Error: " + error +
                         " InstallationId: " + _params.getValue(param::InstallationId));
    });
}

void UnattendedApplication::sessionControllerStopped(const StopReason& reason) {
    push([this, reason] { quit(reason); });
}

// A Windows service replaces this process and its process checker.
void UnattendedApplication::giveWayToService() {
    _params.removeValue(param::UserMode);
    _params.removeValue(param::RegisteredProcess);
    StopReason reason(UnattendedStopReasonType::SessionChange);
    reason.finalQuit = reason.notifyProcessChecker = true;
    quit(reason);
}

void UnattendedApplication::quit(const StopReason& reason) {
    // The servers already know of a removal, so it replaces any other reason.
    if (_isQuitting && (_stopReason.uninstall || !reason.uninstall)) return;
    const auto* const name = common::toString(reason.type);
    _logger.info("Quit with reason: %s", name);
    _metrics.report({common::metrics::tags::unattendedStateStopped,
                     {{common::metrics::names::version, common::clientVersion}, {"reason", name}}});
    _stopReason = reason;
    // For a Windows service, the process checker removes the folder.
    _needsCleanup |= reason.cleanup && !_params.getBool(param::Service, false);
    if (reason.notifyProcessChecker) {
        _ipcController->sendSync(ApplicationType::ProcessChecker, persistence::json_serialize(QuitRequest{
                                                                      reason.finalQuit, reason.uninstall}));
    }
    if (std::exchange(_isQuitting, true)) return;
    if (_link) _link->stop(reason.type);
    _session.stopForGood(sessionReason(reason.type), [this] { push([this] { letGo(); }); });
    push([this] { letGo(); }, longestLeaveMs);
}

void UnattendedApplication::letGo() {
    if (std::exchange(_hasLetGo, true)) return;
    _logger.info("Application quitting (%s)", common::toString(_stopReason.type));
    _platform.setProxyCredentialsRequestHandler({});
    _session.release();
    if (_stopReason.uninstall) {
        RemoteSession::forget(_logger);
        _safeStore.clear();
    }
    _link.reset();
    _tray.reset();
    _processManager->stop();
    _ipcController->removeObserver(this);
    _ipcController->stop();
    _logger.info("Over and out.");
    _scheduler.stop();
}

void UnattendedApplication::finishStopping() {
    const auto isStopping = [this] { return _isQuitting || (_link && _link->isStopping()); };
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(longestLeaveMs);
    _scheduler.runWhile([&] { return !_hasLetGo && isStopping() && std::chrono::steady_clock::now() < end; });
}

void UnattendedApplication::push(std::function<void()> task, std::int64_t delayMs) {
    _taskQueue->push(std::move(task), delayMs);
}

} // namespace solvane::unattended
