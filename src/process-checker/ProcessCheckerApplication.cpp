#include "process-checker/ProcessCheckerApplication.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/Folders.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "surroundings/Surroundings.h"
#include "system/AgentPrograms.h"
#include "system/CrashHandler.h"
#include "system/FileLock.h"
#include "system/ProcessState.h"
#include "system/RestartAfterReboot.h"
#include "system/ServiceRegistration.h"
#include "system/Sessions.h"
#include "text/Text.h"

using namespace std::chrono_literals;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace solvane::processchecker {
namespace {

constexpr std::int64_t lookMs = 1000, watchMs = 10'000;
constexpr int watchesPerQuestion = 2;
// A busy computer needs its time.
constexpr auto longestStart = 300s;
constexpr auto longestRemoval = 60s;
// By the first, a package has begun its work. By the second, it has failed.
constexpr auto shortestUpdate = 20s, longestUpdate = 300s;

// How long the main process, or what is left of it, may stay in a state.
constexpr struct {
    State state;
    std::chrono::seconds limit;
    const char* complaint;
} limits[] = {
    {State::ApplicationStopped, 3s, "Kill all processes."},
    {State::ApplicationStopping, 10s, "Application is still running in stopping state, kill it."},
    {State::MediaCreating, 10s, "Stuck in media creating, kill application"},
};

bool isThere(common::util::ProcessEnd& end, const helper::ComponentInfo& component) {
    end.follow(component.processId);
    return end.isRunning(component.processId);
}

} // namespace

ProcessCheckerApplication::ProcessCheckerApplication(common::ITaskScheduler& scheduler,
                                                     common::IParams& params,
                                                     helper::ApplicationBundle& bundle,
                                                     QtCorePlatform& platform)
    : _logger("ProcessCheckerApplication"),
      _scheduler(scheduler),
      _params(params),
      _bundle(bundle),
      _machine(this),
      _taskQueue(scheduler.createTaskQueue("ProcessCheckerApplication")),
      _ipcController(surroundings::createLinks(helper::toString(ApplicationType::ProcessChecker), params,
                                               scheduler, &platform)),
      _mainEnd(scheduler.mainLoop(), [this] { push(); }),
      _uiEnd(scheduler.mainLoop(), [this] { push(); }) {
    addTransitions();
    addMessages();
    _machine.setDelegate(this);
}

ProcessCheckerApplication::~ProcessCheckerApplication() {
    // Only an agent comes in a package. A customer's session must not remove it.
    if (_uninstallNecessary && isService() && isAgent() && !_msiUninstall)
        common::util::removePackage(_params);
    // A Windows service may have come in the place of this process.
    if (_uninstallNecessary && !isService()) common::util::unregisterRestartAfterReboot();
    quit();
}

bool ProcessCheckerApplication::start() {
    if (isOver()) return false;

    std::error_code unknown;
    _isOnTrial = isAgent() && std::filesystem::exists(
                                  common::util::trialMark(common::util::getModuleDirectory()), unknown);
    SetupCrashHandler(_params, "ProcessChecker");
    if (!isService() && !common::util::registerRestartAfterReboot(_params, _bundle.mainComponent().type)) {
        _logger.warning("Processchecker could not register itself to restart after reboot.");
    }
    using namespace common::events;
    _subscriptions.push_back(
        subscribeWithLast<LogonSessionChangeEvent>([this](const LogonSessionChangeEvent& event) {
            if (event.session == event.ownSession || _bundle.isClientsSession(event.session))
                handleSessionChangeEvent(event.change);
            push();
        }));
    _subscriptions.push_back(
        subscribeTo<IncomingCustomControlMessage>([this](const IncomingCustomControlMessage& event) {
            handleCustomControlMessage(static_cast<common::serviceutils::CustomControl>(event.control));
        }));
    // Nothing runs yet, so this starts the main process.
    raise(Event::MainApplicationStopped);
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
        _finalQuit = true;
        askUiToQuit();
    }
    if (isThere(_mainEnd, _bundle.mainComponent())) {
        _logger.info("Stopping main process");
        if (!tellMain(QuitRequest{true, false}, final))
            _logger.warning("Main application was not running, could not send a quit request.");
    }
    raise(Event::MainApplicationStopping);
}

void ProcessCheckerApplication::step() {
    if (_isQuitting) return;
    const auto& main = _bundle.mainComponent();
    const auto& ui = _bundle.uiComponent();
    // Nothing is started while the client's user is away.
    const bool isUserThere = _bundle.followUser();
    endWhatHangs();
    if (!isThere(_mainEnd, main)) {
        const auto state = _machine.state();
        const bool isEndMeant = _finalQuit || state == State::ApplicationStopping;
        if (!isEndMeant && (!isUserThere || !main.isRestartDue())) return lookAgain();
        if (state != State::ApplicationStopped)
            _logger.info(isEndMeant ? "Application stopped after stopping state."
                                    : "Application suddenly stopped.");
        _machine.raiseEvent(Event::MainApplicationStopped);
        if (!_finalQuit) startMainApplication();
        if (_finalQuit && !isThere(_uiEnd, ui)) return quit();
        return lookAgain();
    }
    const auto state = _machine.state();
    const bool isUp = state != State::ApplicationStopped && state != State::ApplicationStopping;
    const bool isUiMissing = isUp && !_finalQuit && _uiKeepAlive && main.isConnected && !isThere(_uiEnd, ui);
    const bool isUiDone = !isUiMissing || (isUserThere && startUi());
    const bool isAnswerDue = _answerDue - Clock::now() < std::chrono::milliseconds(watchMs);
    if (!isUp || state == State::MediaCreating || !isUiDone || isAnswerDue) lookAgain();
}

void ProcessCheckerApplication::lookAgain() {
    if (!std::exchange(_willLookAgain, true)) push([this] { _willLookAgain = false; }, lookMs);
}

void ProcessCheckerApplication::endWhatHangs() {
    const auto& main = _bundle.mainComponent();
    const auto now = Clock::now();
    if (now >= _answerDue && isThere(_mainEnd, main) && !common::util::isDebugged(main.processId)) {
        _logger.warning("The main process hangs, kill it.");
        _bundle.killMainComponent();
    }
    for (const auto& [state, usualLimit, complaint] : limits) {
        const bool isRemoval = _uninstallNecessary && state == State::ApplicationStopping;
        if (state != _machine.state() || now - _stateSince < (isRemoval ? longestRemoval : usualLimit))
            continue;
        if (!isThere(_mainEnd, main) && !(_finalQuit && isThere(_uiEnd, _bundle.uiComponent()))) continue;
        _logger.warning("%s", complaint);
        _bundle.killMainComponent();
        _bundle.killUiComponent();
    }
}

void ProcessCheckerApplication::startMainApplication() {
    if (isService() && isAgent() && takeBackUpdate()) {
        _finalQuit = true;
        return askUiToQuit();
    }
    const auto& main = _bundle.mainComponent();
    std::vector<std::wstring> arguments{
        L"-RegisteredProcess",   L"1",
        L"-ParentProcessId",     std::to_wstring(GetCurrentProcessId()),
        L"-WtsRdpMode",          text::toWide(_params.getValue(param::WtsRdpMode)),
        L"-WtsStartingUsername", text::toWide(_params.getValue(param::WtsStartingUsername)),
        L"-ServiceName",         text::toWide(_params.getValue(param::ServiceName))};
    if (isService()) arguments.emplace_back(L"-Service");
    if (main.isRestartDue()) _logger.info("Start application: %s", helper::toString(main.type));
    _bundle.startMainComponent(arguments);
    _updateSince.reset();
    _answerDue = Clock::now() + longestStart;
    _taskQueue->push([this, process = main.processId, polls = 0](
                         bool& runAgain, std::uint32_t) mutable { runAgain = watch(process, polls++); },
                     watchMs);
    _machine.raiseEvent(Event::MainApplicationStarted);
}

// Brings back the programs from before a broken update, which Windows then starts. While a package still
// works on them, nothing else may touch them.
bool ProcessCheckerApplication::takeBackUpdate() {
    const auto folder = common::util::getModuleDirectory();
    std::error_code unknown;
    if (!std::filesystem::exists(common::util::updateFolder(folder), unknown)) return false;
    common::FileLock turn(text::toWide(common::util::packageLock(folder).string()));
    if (!turn.lock() || !common::util::undoUpdate(folder)) return false;
    _logger.warning("An update was cut short, and the former programs come back");
    return true;
}

bool ProcessCheckerApplication::startUi() {
    // The main process will be started anew in the user's new session, and what the customer tells it before
    // would be lost.
    DWORD session = 0;
    if (isService() && ProcessIdToSessionId(_bundle.mainComponent().processId, &session) &&
        session != _bundle.activeSessionId())
        return false;
    if (_bundle.startUiComponent()) {
        // The link is needed to ask the windows to quit.
        _ipcController->connectToService(helper::toString(_bundle.uiComponent().type));
        return true;
    }
    // While no user is signed in, there is no need to try again: a sign-in is reported.
    return isService() && common::wts::GetSessionUserName(_bundle.activeSessionId()).empty();
}

bool ProcessCheckerApplication::watch(DWORD mainProcess, int polls) {
    if (!_mainEnd.isRunning(mainProcess)) return false;
    if (isService() && !_params.hasValue(param::InstallationId) &&
        common::openMandatoryFile()->hasValue(param::InstallationId)) {
        _logger.warning("The installation had lost its name, by which all are linked, so all start again");
        stopProcesses(true);
        return false;
    }
    // The first answer also tells that an update works.
    if (polls % watchesPerQuestion == 0) expectAnswer();
    if (_updateSince && Clock::now() - *_updateSince > shortestUpdate) {
        // The package holds this lock until it ends. If the update has worked, it has ended this process
        // before.
        common::FileLock turn(
            text::toWide(common::util::packageLock(common::util::getModuleDirectory()).string()));
        if (turn.lock() || Clock::now() - *_updateSince > longestUpdate) raise(Event::UpdateFailed);
    }
    step();
    return true;
}

void ProcessCheckerApplication::expectAnswer(std::chrono::seconds limit) {
    const auto& main = _bundle.mainComponent();
    if (!main.isConnected) return;
    _ipcController->send(main.type, persistence::json_serialize(ProcessVersionRequest{}));
    _answerDue = std::min(_answerDue, Clock::now() + limit);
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
    if (isThere(_uiEnd, ui)) _ipcController->sendSync(ui.type, persistence::json_serialize(QuitRequest{}));
}

bool ProcessCheckerApplication::isOver() const {
    std::error_code unknown;
    // An agent stays after the end of a session.
    if (isAgent())
        return std::filesystem::exists(common::util::removalMark(common::util::getModuleDirectory()),
                                       unknown);
    return common::openMainFile(common::sessionFile, common::IParams::AccessLevel::ReadOnly)
        ->getBool(param::SessionEnded, false);
}

bool ProcessCheckerApplication::hasServiceCome() const {
    return !isService() && common::serviceutils::hasServiceOf(common::util::getModuleDirectory(), true);
}

void ProcessCheckerApplication::push(std::function<void()> task, std::int64_t delayMs) {
    _taskQueue->push(
        [this, task = std::move(task)] {
            if (task) task();
            step();
        },
        delayMs);
}

} // namespace solvane::processchecker
