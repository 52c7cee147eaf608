#include "process-checker/ProcessCheckerApplication.h"

#include <filesystem>
#include <utility>

#include "common/Folders.h"
#include "common/params/MainFile.h"
#include "common/params/MandatoryParams.h"
#include "common/params/Parameters.h"
#include "system/AgentPrograms.h"
#include "system/Cleanup.h"
#include "system/CrashHandler.h"
#include "system/FileLock.h"
#include "system/ProcessState.h"
#include "system/RestartAfterReboot.h"
#include "system/ServiceRegistration.h"
#include "system/Services.h"
#include "text/Text.h"

using common::SessionChangeEvent;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace solvane::processchecker {
namespace {

constexpr std::int64_t monitoringPeriod = 1000;
constexpr int pollsPerQuestion = 10;
// A busy computer needs its time, and most of all while it starts.
constexpr int longestSilence = 60;
constexpr int longestStart = 300;
constexpr int uiPolls = 3;
constexpr int mediaPolls = 100;
constexpr int stoppingPolls = 20;
constexpr int uninstallingPolls = 120;

bool isRunning(const helper::ComponentInfo& component) {
    return common::util::isProcessRunning(component.processId) == common::util::ProcessState::Running;
}

} // namespace

std::unique_ptr<ProcessCheckerApplication> createProcessCheckerApplication(
    const common::IApplication::Arguments& arguments, common::ITaskScheduler& scheduler,
    common::IParams& params, helper::ApplicationBundle& bundle, QtCorePlatform& platform) {
    auto application =
        std::make_unique<ProcessCheckerApplication>(arguments, scheduler, params, bundle, platform);
    return application->start() ? std::move(application) : nullptr;
}

ProcessCheckerApplication::ProcessCheckerApplication(Arguments arguments, common::ITaskScheduler& scheduler,
                                                     common::IParams& params,
                                                     helper::ApplicationBundle& bundle,
                                                     QtCorePlatform& platform)
    : Application(std::move(arguments), params),
      _logger("ProcessCheckerApplication"),
      _scheduler(scheduler),
      _bundle(bundle),
      _machine(this),
      _taskQueue(scheduler.createTaskQueue("ProcessCheckerApplication")),
      _ipcController(
          createIpcController(scheduler, &platform, helper::toString(ApplicationType::ProcessChecker))),
      _mainEnd(scheduler.mainLoop(), [this] { push([this] { monitorProcesses(); }); }),
      _uiEnd(scheduler.mainLoop(), [this] { push([this] { monitorProcesses(); }); }) {
    addTransitions();
    addMessages();
    _machine.setDelegate(this);
}

ProcessCheckerApplication::~ProcessCheckerApplication() {
    // Only agents come in packages, and they outlive a customer's session.
    if (_uninstallNecessary && isService() && isAgent() && !_msiUninstall)
        common::util::removePackage(_params);
    // A service may have come in its place.
    if (_uninstallNecessary && !isService()) common::util::unregisterRestartAfterReboot();
    if (!_isQuitting && !isSigningOut() && isRunning(_bundle.mainComponent())) {
        // Somebody has closed the watchdog alone. The client does not run without it.
        askUiToQuit();
        tellMain(QuitRequest{true, false}, false);
    }
    quit();
    for (auto& subscription : _subscriptions) subscription.disconnect();
}

bool ProcessCheckerApplication::start() {
    if (isOver()) return false;

    SetupCrashHandler(_params, "ProcessChecker");
    if (!isService() && !common::util::registerRestartAfterReboot(_params, _bundle.mainComponent().type)) {
        _logger.warning("Processchecker could not register itself to restart after reboot.");
    }
    using namespace common::events;
    _subscriptions.push_back(
        subscribeWithLast<LogonSessionChangeEvent>([this](const LogonSessionChangeEvent& event) {
            if (event.session == event.ownSession || _bundle.isClientsSession(event.session))
                handleSessionChangeEvent(event.change);
        }));
    _subscriptions.push_back(
        subscribeTo<IncomingCustomControlMessage>([this](const IncomingCustomControlMessage& event) {
            handleCustomControlMessage(static_cast<CustomControlMessage>(event.index));
        }));

    // Nothing runs yet, so this brings the first start.
    waitForQuitApplicationWithTimeout(20);
    repeat(
        [this](int) {
            watchSilence();
            monitorProcesses();
            return true;
        },
        monitoringPeriod);
    _ipcController->addObserver(this);
    _ipcController->start();
    _logger.info("ProcessChecker started");
    return true;
}

void ProcessCheckerApplication::quit() {
    if (std::exchange(_isQuitting, true)) return;
    _taskQueue->finish(
        [this] {
            _logger.info("Quit Application");
            _uiKeepAlive = false;
            _finalQuit = true;
            _ipcController->removeObserver(this);
            _ipcController->stop();
            _logger.info("over and out");
            _scheduler.stop();
        },
        true);
}

void ProcessCheckerApplication::stopProcesses(bool final) {
    _logger.info("solvane::processchecker::ProcessCheckerApplication::stopProcesses");
    if (final) {
        _pauseChecking = true;
        _finalQuit = true;
        _uiKeepAlive = false;
        _logger.trace("stopProcesses _pauseChecking:%d _uiKeepAlive:%d", _pauseChecking, _uiKeepAlive);
        askUiToQuit();
    }
    if (isRunning(_bundle.mainComponent())) {
        _logger.info("Stopping main process");
        if (!isSigningOut() && !tellMain(QuitRequest{true, false}, final)) {
            _logger.warning("Main application was not running, could not send a quit request.");
        }
        _machine.raiseEvent(Event::MainApplicationStopping);
    } else {
        _logger.debug("Main application is not running, no need it to be stopped.");
        onStopped();
    }
}

void ProcessCheckerApplication::queueStart(const char* reason) {
    if (std::exchange(_isStartQueued, true)) return;
    push([this, reason] {
        _isStartQueued = false;
        // The end may have become final meanwhile.
        if (_finalQuit) return quit();
        _logger.debug("%s", reason);
        startMainApplication();
    });
}

void ProcessCheckerApplication::startMainApplication() {
    const auto& main = _bundle.mainComponent();
    if (isRunning(main)) {
        _logger.warning("Main component is running already, stopping it before start a new one.");
        return waitForQuitApplicationWithTimeout(3);
    }
    if (isService() && isAgent() && takeBackUpdate()) {
        _finalQuit = true;
        return quitAfterUi();
    }
    ++_quitWait;
    ++_update;
    _silence = 0;
    std::vector<std::wstring> arguments{
        L"-RegisteredProcess",   L"1",
        L"-ParentProcessId",     std::to_wstring(GetCurrentProcessId()),
        L"-WtsRdpMode",          text::toWide(_params.getValue(param::WtsRdpMode)),
        L"-WtsStartingUsername", text::toWide(_params.getValue(param::WtsStartingUsername)),
        L"-ServiceName",         text::toWide(_params.getValue(param::ServiceName))};
    if (isService()) arguments.emplace_back(L"-Service");
    if (main.isRestartDue()) _logger.info("Start application: %s", helper::toString(main.type));
    _bundle.startMainComponent(arguments);
    _mainEnd.follow(main.processId);

    _pauseChecking = false;
    _logger.trace("Start application, _pauseChecking: False");
    _machine.raiseEvent(Event::MainApplicationStarted);
}

// Windows then starts the former programs. As long as a package is at work, it alone touches them.
bool ProcessCheckerApplication::takeBackUpdate() {
    const auto folder = common::util::getModuleDirectory();
    std::error_code unknown;
    if (!std::filesystem::exists(common::util::updateFolder(folder), unknown)) return false;
    common::FileLock turn(text::toWide(common::util::packageLock(folder).string()));
    if (!turn.lock() || !common::util::undoUpdate(folder)) return false;
    _logger.warning("An update was cut short, and the former programs come back");
    return true;
}

void ProcessCheckerApplication::waitForQuitApplicationWithTimeout(int seconds) {
    _logger.info("solvane::processchecker::ProcessCheckerApplication::waitForQuitApplicationWithTimeout");
    _pauseChecking = true;
    _logger.debug("waitForQuitApplicationWithTimeout _pauseChecking:%d", _pauseChecking);
    const auto haveEnded = [this] {
        return !isRunning(_bundle.mainComponent()) && !isRunning(_bundle.uiComponent());
    };
    const int wait = ++_quitWait;
    if (haveEnded()) return _machine.raiseEvent(Event::MainApplicationStopped);
    repeat(
        [this, haveEnded, wait, seconds](int polls) {
            if (wait != _quitWait) return false;
            if (!haveEnded()) {
                if (polls < seconds) return true;
                _logger.info("Kill all processes.");
                killProcesses();
            }
            _machine.raiseEvent(Event::MainApplicationStopped);
            return false;
        },
        1000);
}

// After a final stop nobody would look after the user interface any more, so it goes first.
void ProcessCheckerApplication::onStopped() {
    if (_finalQuit) return waitForQuitApplicationWithTimeout(3);
    _machine.raiseEvent(Event::MainApplicationStopped);
}

void ProcessCheckerApplication::killProcesses() {
    if (isRunning(_bundle.mainComponent())) _bundle.killMainComponent();
    if (isRunning(_bundle.uiComponent())) _bundle.killUiComponent();
}

bool ProcessCheckerApplication::tellMain(const IpcMessage& message, bool orLater) {
    const auto main = _bundle.mainComponent().type;
    const auto json = persistence::json_serialize(message);
    const bool isTold = _ipcController->sendSync(main, json);
    if (!isTold && orLater) _ipcController->send(main, json);
    return isTold;
}

void ProcessCheckerApplication::askUiToQuit() {
    const auto& ui = _bundle.uiComponent();
    if (isRunning(ui)) _ipcController->sendSync(ui.type, persistence::json_serialize(QuitRequest{}));
}

void ProcessCheckerApplication::quitAfterUi() {
    if (!isRunning(_bundle.uiComponent())) return quit();
    askUiToQuit();
    repeat(
        [this](int polls) {
            const bool isThere = isRunning(_bundle.uiComponent());
            if (isThere && polls < uiPolls) return true;
            if (isThere) _bundle.killUiComponent();
            quit();
            return false;
        },
        monitoringPeriod);
}

void ProcessCheckerApplication::monitorProcesses() {
    const bool isThere = _bundle.followUser();
    const auto& main = _bundle.mainComponent();
    const auto& ui = _bundle.uiComponent();
    const bool isUiRunning = _uiEnd.isRunning(ui.processId) || isRunning(ui);
    if (_pauseChecking || !isThere) return;
    if (_mainEnd.isRunning(main.processId) || isRunning(main)) {
        if (!isUiRunning) keepUiRunning();
        _uiEnd.follow(ui.processId);
        return;
    }
    if (!main.isRestartDue()) return;
    _logger.info("Application suddenly stopped.");
    onStopped();
    _pauseChecking = true;
    _logger.trace("queueProcessMonitoringTask -  _pauseChecking:%d", _pauseChecking);
}

// While the computer sleeps, or has no time for this process either, no polls are counted.
void ProcessCheckerApplication::watchSilence() {
    const auto& main = _bundle.mainComponent();
    if (!_mainEnd.isRunning(main.processId)) return;
    // Also while it begins an update: the one that it has come with may still wait for its answer.
    if (++_silence % pollsPerQuestion == 0 && main.isConnected)
        _ipcController->send(main.type, persistence::json_serialize(ProcessVersionRequest{}));
    if (_pauseChecking) return;
    if (isService() && !_params.hasValue(param::InstallationId) &&
        common::MandatoryParams().hasValue(param::InstallationId)) {
        _logger.warning("The installation had lost its name, by which all are linked, so all start again");
        return stopProcesses(true);
    }
    if (_silence < (main.isConnected ? longestSilence : longestStart)) return;
    _silence = 0;
    if (common::util::isDebugged(main.processId)) return;
    _logger.warning("The main process hangs, kill it.");
    _bundle.killMainComponent();
}

void ProcessCheckerApplication::keepUiRunning() {
    const auto& ui = _bundle.uiComponent();
    // On the way down nobody needs one any more.
    if (_finalQuit || !_uiKeepAlive || !_bundle.mainComponent().isConnected) return;
    const bool isDue = ui.isRestartDue();
    if (_bundle.startUiComponent()) {
        // So that it can be asked to quit.
        _ipcController->connectToService(helper::toString(ui.type), {});
        _logger.debug("Ui should run. _uiKeepAlive:%d", _uiKeepAlive);
        return;
    }
    // A start that is held back has not failed.
    if (!isDue) return;
    // Whoever has just signed in gets a desktop soon. Anything else would only fail again.
    const bool isArriving = _lastSessionChange == SessionChangeEvent::SignedIn ||
                            _lastSessionChange == SessionChangeEvent::Unlocked;
    _uiKeepAlive = isArriving && !common::wts::HasDesktop(_bundle.activeSessionId());
}

bool ProcessCheckerApplication::watchMediaCreation(int polls) {
    if (_machine.state() != State::MediaCreating) return false;
    if (polls <= mediaPolls) return true;
    _logger.warning("Stuck in media creating, kill application");
    killProcesses();
    _machine.raiseEvent(Event::MainApplicationStopped);
    _uiKeepAlive = true;
    _logger.trace("OnMediaCreating task _uiKeepAlive:%d", _uiKeepAlive);
    return false;
}

bool ProcessCheckerApplication::watchStopping(int polls) {
    if (_machine.state() != State::ApplicationStopping) return false;
    if (!isRunning(_bundle.mainComponent())) {
        _logger.info("Application stopped after stopping state.");
    } else {
        if (polls < (_uninstallNecessary ? uninstallingPolls : stoppingPolls)) return true;
        _logger.warning("Application is still running in stopping state, kill it.");
        killProcesses();
    }
    onStopped();
    return false;
}

bool ProcessCheckerApplication::isOver() const {
    std::error_code unknown;
    // An agent has sessions one after the other, and stays.
    if (isAgent())
        return std::filesystem::exists(common::util::removalMark(common::util::getModuleDirectory()),
                                       unknown);
    return common::openMainFile(common::sessionFile, common::IParams::AccessLevel::ReadOnly)
        ->getBool(param::SessionEnded, false);
}

bool ProcessCheckerApplication::hasServiceCome() const {
    return !isService() && common::serviceutils::hasServiceOf(common::util::getModuleDirectory(), true);
}

void ProcessCheckerApplication::push(std::function<void()> task, Priority priority) {
    _taskQueue->push(std::move(task), priority);
}

// The first poll comes after one period.
void ProcessCheckerApplication::repeat(std::function<bool(int)> poll, std::int64_t periodMs) {
    _taskQueue->push([poll = std::move(poll), polls = 0](bool& runAgain,
                                                         std::uint32_t) mutable { runAgain = poll(++polls); },
                     periodMs);
}

} // namespace solvane::processchecker
