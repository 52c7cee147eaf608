#include "agent-ui/UnattendedUiApplication.h"

#include <utility>

#include "common/Constants.h"
#include "common/Folders.h"
#include "common/events/SessionChangeEvent.h"
#include "common/params/Parameters.h"
#include "qt-platform/LocalConnection.h"
#include "surroundings/Surroundings.h"

using namespace std::chrono_literals;

namespace solvane::unattended {
namespace {

// How long the tray waits for an agent that is away.
constexpr auto patience = 10s;

} // namespace

UnattendedUiApplication::UnattendedUiApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                                                 IUnattendedUiProvider& provider, IQtPlatform& platform,
                                                 Uninstaller& uninstaller)
    : _scheduler(scheduler),
      _params(params),
      _taskQueue(scheduler.createTaskQueue("App")),
      _provider(provider),
      _platform(platform),
      _uninstaller(uninstaller),
      _agent(helper::agentKind(params.getBool(param::Offline, false))) {}

UnattendedUiApplication::~UnattendedUiApplication() {
    _endOfSession.disconnect();
    _taskQueue->finish([] {}, true);
    letGo();
}

bool UnattendedUiApplication::start() {
    _logger.info("unattended starting (%s) =========================================", common::clientVersion);
    _logger.info("language: '%s'", _params.getValue(param::Lang).c_str());
    _logger.info("working path: '%s'", common::util::getCurrentDirectory().c_str());
    if (_instance.emplace(unsharedName("tray"), common::ProcessMutex::InSession).create() ==
        common::ProcessMutex::CreateResult::AlreadyExists) {
        _logger.warning("same process already running");
        return false;
    }

    _endOfSession =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            if (event.change == common::SessionChangeEvent::EndSession) quit();
        });
    _ipcController =
        surroundings::createLinks(helper::toString(helper::uiOf(_agent)), _params, _scheduler, &_platform);
    _ipcController->addObserver(this);
    _controller = std::make_unique<Controller>(
        _provider, *_ipcController, _agent, [this] { quit(); }, [this] { _uninstaller.start(_agent); });
    _ipcController->start();
    connectToAgent();
    return true;
}

void UnattendedUiApplication::connectToAgent() {
    _ipcController->connectToService(helper::toString(_agent));
}

void UnattendedUiApplication::onIpcClientConnected(const std::string& name) {
    _logger.trace("IPC Connected: '%s'", name.c_str());
    _isAgentConnected |= helper::toApplicationType(name) == _agent;
}

void UnattendedUiApplication::onIpcClientDisconnected(const std::string& name) {
    _logger.trace("IPC Disconnected: '%s'", name.c_str());
    if (helper::toApplicationType(name) != _agent) return;
    if (std::exchange(_isAgentConnected, false)) _agentLost = Clock::now();
    if (Clock::now() - _agentLost > patience) {
        _logger.warning("Waiting for service connection timed out, service probably not running anymore");
        return quit();
    }
    _taskQueue->push([this] { connectToAgent(); });
}

void UnattendedUiApplication::quit() {
    if (std::exchange(_isQuitRequested, true)) return;
    _logger.info("quit requested...");
    // A message may have asked for it, and uses the links until it is handled.
    _taskQueue->push([this] {
        letGo();
        _logger.info("ui over and out");
        _scheduler.stop();
    });
}

void UnattendedUiApplication::letGo() {
    _controller.reset();
    if (!_ipcController) return;
    _ipcController->removeObserver(this);
    _ipcController->stop();
    _ipcController.reset();
}

} // namespace solvane::unattended
