#include "interprocess/launch/ProcessManager.h"

#include <utility>

#include <boost/assert.hpp>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "interprocess/launch/LaunchAsChildActor.h"
#include "interprocess/launch/LaunchInSessionActorWin.h"

namespace interprocess {
namespace {

using common::wts::noSession;

constexpr std::int64_t period = 1000, restingPeriod = 10'000;

} // namespace

std::unique_ptr<IProcessManager> IProcessManager::create(IIpcController& ipcController,
                                                         common::IParams& params,
                                                         common::ITaskScheduler& scheduler) {
    return std::make_unique<ProcessManager>(ipcController, params, scheduler);
}

ProcessManager::ProcessManager(IIpcController& ipcController, common::IParams& params,
                               common::ITaskScheduler& scheduler)
    : _ipcController(ipcController),
      _params(params),
      _helperParams(params),
      _scheduler(scheduler),
      _queue(scheduler.createTaskQueue("ProcessManager")) {
    static bool isInitialized = false;
    if (!std::exchange(isInitialized, true)) initWindowsTerminalSessionInfos();
    _ipcController.addObserver(this);
}

ProcessManager::~ProcessManager() {
    stop();
}

bool ProcessManager::stop() {
    if (!Stoppable::stop()) return false;
    _ipcController.removeObserver(this);
    _logger.info("Process manager quitting..");
    _actors.clear();
    _queue->finish([] {}, true);
    _logger.info("Process manager done");
    return true;
}

void ProcessManager::initWindowsTerminalSessionInfos() {
    _logger.info("InitWindowsTerminalSessionInfos.");
    DWORD session = 0;
    if (ProcessIdToSessionId(GetCurrentProcessId(), &session)) {
        _helperParams.setWtsStartingSessionId(session);
        const auto user = common::wts::GetSessionDomainAndUserName(session);
        if (!user.empty()) _helperParams.setWtsStartingUsername(user);
    }
    _logger.debug("Process should be started in session: %d", static_cast<int>(session));
    // A Windows service knows it from its process checker: it may wait at the console for the user of a
    // remote desktop.
    if (_helperParams.isService()) return;
    const bool isRemote = common::wts::IsRdpSession(session);
    _logger.info("init process in %s mode", isRemote ? "terminal" : "console");
    using RdpMode = helper::HelperParams::RdpMode;
    _helperParams.setWtsRdpMode(isRemote ? RdpMode::RemoteDesktop : RdpMode::Console);
}

DWORD ProcessManager::getSessionId() {
    return _helperParams.isService() ? _helperParams.findSession() : _helperParams.getWtsStartingSessionId();
}

bool ProcessManager::start(const Applications& applications) {
    // Another user may have the console since the service has started this process for its session.
    _sessionId = getSessionId();
    if (_helperParams.isService()) ProcessIdToSessionId(GetCurrentProcessId(), &_sessionId);
    _logger.info("Starting sessionId: %d", static_cast<int>(_sessionId));
    if (!createActors(applications)) return false;
    _isStarted = true;
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            using Change = common::SessionChangeEvent;
            _isUserAway = event.change != Change::Unlocked && event.change != Change::SignedIn;
            _queue->push([this] { onTick(); });
        });
    planTick();
    _logger.info("Process manager running");
    return true;
}

void ProcessManager::planTick() {
    // The first look always comes, since the user may have left while this process started.
    const bool isLaunching = _tick == 0 || _running.size() < _actors.size();
    if (!_isStarted || (!isLaunching && !_helperParams.isService())) return;
    _queue->push(
        [this, tick = ++_tick] {
            if (tick == _tick) onTick();
        },
        isLaunching || _isUserAway ? period : restingPeriod);
}

bool ProcessManager::addApplication(const Applications& applications) {
    BOOST_ASSERT_MSG(_isStarted, "Timer is not running");
    _logger.info("Add applications to session: %d", static_cast<int>(_sessionId));
    const bool areAdded = createActors(applications);
    // At once, since a technician who has picked the session up waits for the windows.
    _queue->push([this] { onTick(); });
    return areAdded;
}

bool ProcessManager::createActors(const Applications& applications) {
    for (const auto& [type, runAs, userType] : applications) {
        const auto* const name = helper::toString(type);
        if (_actors.count(type) != 0) {
            _logger.error("'%s' already registered - Unable to create actors", name);
            return false;
        }
        std::unique_ptr<ILaunchActor> actor;
        if (runAs == RunAs::Child) {
            _logger.info("run as child, application: '%s'", name);
            actor = std::make_unique<LaunchAsChildActor>(
                type, _scheduler.createTaskQueue("LaunchAsChildActor"), _logger);
        } else {
            using Account = LaunchInSessionActorWin::Account;
            actor = std::make_unique<LaunchInSessionActorWin>(
                type, _scheduler.createTaskQueue("LaunchInSessionActor"), _logger, _params,
                userType == UserType::System ? Account::System : Account::User, _sessionId);
        }
        actor->setDelegate(this);
        _actors[type] = std::move(actor);
    }
    return true;
}

void ProcessManager::onTick() {
    planTick();
    const auto session = getSessionId();
    if (session == noSession) return;
    if (session != _sessionId) {
        _logger.info("Active session id changed. Restart application to session '%d' (old: '%d')",
                     static_cast<int>(session), static_cast<int>(_sessionId));
        _sessionId = session;
        common::events::EventBus::instance().post(std::make_shared<common::events::LogonSessionChangeEvent>(
            common::SessionChangeEvent::ChangeSession));
        return;
    }
    for (const auto& [type, actor] : _actors) actor->tick(_sessionId);
}

template <typename Action>
void ProcessManager::forActorsOf(const std::string& name, Action action) {
    _queue->push([this, name, action] {
        for (const auto& [type, actor] : _actors) {
            if (name.rfind(helper::toString(type), 0) == 0) action(*actor);
        }
    });
}

void ProcessManager::onIpcClientConnected(const std::string& name) {
    _logger.debug("Ipc client connected: '%s'", name.c_str());
    forActorsOf(name, [](ILaunchActor& actor) { actor.connected(); });
}

void ProcessManager::onIpcLinkLost(const std::string& name) {
    _logger.debug("Ipc link lost: '%s'", name.c_str());
    forActorsOf(name, [](ILaunchActor& actor) { actor.disconnected(); });
}

void ProcessManager::onApplicationStopped(ILaunchActor& actor) {
    _running.erase(actor.applicationType());
    // At once, since the technician sees nothing until the windows are back.
    _queue->push([this] { onTick(); });
    notify(&IProcessManagerClient::onApplicationStopped, actor.applicationType());
}

void ProcessManager::onApplicationRunning(ILaunchActor& actor) {
    _running.insert(actor.applicationType());
    notify(&IProcessManagerClient::onApplicationRunning, actor.applicationType(), actor.name());
}

} // namespace interprocess
