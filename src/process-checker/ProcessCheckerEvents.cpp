// What the process checker hears, and what it makes of it: the table of its states.

#include <csignal>
#include <filesystem>

#include "common/Folders.h"
#include "common/OwnFile.h"
#include "common/logging/Masking.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "process-checker/ProcessCheckerApplication.h"
#include "system/AgentPrograms.h"
#include "system/Cleanup.h"
#include "system/FileLock.h"
#include "text/Text.h"

using common::SessionChangeEvent;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace solvane::processchecker {
namespace {

constexpr std::int64_t mediaPeriod = 100;
constexpr std::int64_t stoppingPeriod = 500;
constexpr std::int64_t removalPeriod = 1000;
constexpr int removalPolls = 15;
// An update that has neither failed nor replaced us by then has failed.
constexpr std::int64_t updatePeriod = 20'000;
constexpr int updatePolls = 15;

} // namespace

void ProcessCheckerApplication::addTransitions() {
    using Self = ProcessCheckerApplication;
    const auto add = [this](State state, Event event, auto handler) {
        _machine.addTransition(state, event, handler);
    };
    add(State::Init, Event::MainApplicationStopped, &Self::OnApplicationStopped);

    add(State::ApplicationStopped, Event::MainApplicationStopped, &Self::OnApplicationStopped);
    add(State::ApplicationStopped, Event::IpcListening, &Self::OnIpcListening);
    add(State::ApplicationStopped, Event::MainApplicationStarted, &Self::OnApplicationStarted);
    add(State::ApplicationStopped, Event::SessionChanged, &Self::OnApplicationStoppedSessionChanged);
    add(State::ApplicationStopped, Event::IpcDisconnected, &Self::OnApplicationStoppedIpcDisconnected);

    add(State::ApplicationStopping, Event::MainApplicationStopped, &Self::OnApplicationStopped);
    add(State::ApplicationStopping, Event::SessionChanged, &Self::OnApplicationRunningSessionChanged);

    for (const auto running : {State::ApplicationStarted, State::MediaCreating, State::MediaCreated}) {
        add(running, Event::MainApplicationStopped, &Self::OnApplicationStopped);
        add(running, Event::MainApplicationStopping, &Self::OnApplicationStopping);
        add(running, Event::SessionChanged, &Self::OnApplicationRunningSessionChanged);
        add(running, Event::IpcConnected, &Self::OnIpcConnected);
        add(running, Event::IpcDisconnected, &Self::OnApplicationRunningIpcDisconnected);
        add(running, Event::UpdateStarted, &Self::OnUpdateStarted);
        add(running, Event::UpdateFailed, &Self::OnUpdateFailed);
    }
    add(State::ApplicationStarted, Event::MediaCreating, &Self::OnMediaCreating);
    add(State::MediaCreating, Event::MediaCreated, &Self::OnMediaCreated);
}

State ProcessCheckerApplication::OnApplicationStopped() {
    _logger.info("OnApplicationStopped: FinalQuit: %d, UninstallNecessary: %d", _finalQuit,
                 _uninstallNecessary);
    // Who crashes, or has lost its link to us, can't say that it ends for good: its session is over, or a
    // service has come for it and waits for this end.
    if (isOver() || hasServiceCome()) _finalQuit = _uninstallNecessary = true;
    // Its link may be reported as lost much later, when the successor is running.
    const auto& main = _bundle.mainComponent();
    if (main.isConnected) _bundle.onIpcStateChanged(helper::toString(main.type), false);
    if (_finalQuit) {
        push([this] { quitAfterUi(); });
    } else {
        queueStart("Application stopped.");
    }
    return State::ApplicationStopped;
}

State ProcessCheckerApplication::OnApplicationStoppedSessionChanged(SessionChangeEvent) {
    if (isService()) queueStart("Application stopped because session changed.");
    return _machine.state();
}

State ProcessCheckerApplication::OnApplicationStoppedIpcDisconnected(std::string peer) {
    _bundle.onIpcStateChanged(peer, false);
    return _machine.state();
}

State ProcessCheckerApplication::OnIpcListening(std::string transport) {
    _logger.info("OnIpcListening: %s", transport.c_str());
    queueStart("Ready for the main application.");
    return _machine.state();
}

State ProcessCheckerApplication::OnApplicationStarted() {
    _logger.trace("OnApplicationStarted _pauseChecking:false");
    return State::ApplicationStarted;
}

State ProcessCheckerApplication::OnApplicationStopping() {
    repeat([this](int polls) { return watchStopping(polls); }, stoppingPeriod);
    return State::ApplicationStopping;
}

State ProcessCheckerApplication::OnApplicationRunningSessionChanged(SessionChangeEvent change) {
    _logger.info("Restart monitoring the processes");
    _pauseChecking = false;
    _logger.trace("OnApplicationRunningSessionChanged _pauseChecking:%d", _pauseChecking);
    push(
        [this, change] {
            if (!isService() && change == SessionChangeEvent::SignedOut) return stopProcesses(true);
            // Whoever ends for good has something left to do: the client's removal, or a restart. And the end
            // of a session that a technician has unlocked locks it.
            if (_machine.state() != State::ApplicationStopping || _finalQuit) return;
            killProcesses();
            _machine.raiseEvent(Event::MainApplicationStopped);
        },
        Priority::Highest);
    return _machine.state();
}

State ProcessCheckerApplication::OnApplicationRunningIpcDisconnected(std::string peer) {
    _logger.debug("IPC disconnected from %s", peer.c_str());
    const bool mainIsLost = _bundle.isMainComponent(peer) && _bundle.mainComponent().isConnected;
    _bundle.onIpcStateChanged(peer, false);
    if (mainIsLost) {
        _pauseChecking = true;
        _logger.trace("OnApplicationRunningIpcDisconnected _pauseChecking: True");
        _machine.raiseEvent(Event::MainApplicationStopped);
    }
    return _machine.state();
}

State ProcessCheckerApplication::OnIpcConnected(std::string peer) {
    _logger.debug("OnIpcConnected:%s", peer.c_str());
    _bundle.onIpcStateChanged(peer, true);
    if (_bundle.isMainComponent(peer)) {
        _uiKeepAlive = true;
        _pauseChecking = false;
        _logger.trace("OnIpcConnected _pauseChecking:%d", _pauseChecking);
        push([this] { monitorProcesses(); });
    }
    return _machine.state();
}

State ProcessCheckerApplication::OnMediaCreating() {
    repeat([this](int polls) { return watchMediaCreation(polls); }, mediaPeriod);
    return State::MediaCreating;
}

State ProcessCheckerApplication::OnMediaCreated() {
    return State::MediaCreated;
}

State ProcessCheckerApplication::OnUpdateStarted() {
    _pauseChecking = true;
    _logger.trace("OnUpdateStarted _pauseChecking:%d", _pauseChecking);
    repeat(
        [this, update = ++_update](int polls) {
            if (update != _update) return false;
            // The package has its turn until it ends, and without this process if it has done its work.
            common::FileLock turn(
                text::toWide(common::util::packageLock(common::util::getModuleDirectory()).string()));
            if (polls % updatePolls != 0 && !turn.lock()) return true;
            _machine.raiseEvent(Event::UpdateFailed);
            return update == _update;
        },
        updatePeriod);
    return _machine.state();
}

State ProcessCheckerApplication::OnUpdateFailed() {
    _pauseChecking = false;
    _logger.trace("OnUpdateFailed _pauseChecking:%d", _pauseChecking);
    // A technician who is here by now would lose the picture for some seconds. The next time limit comes.
    std::error_code unknown;
    if (std::filesystem::exists(common::sessionFile, unknown)) return _machine.state();
    ++_update;
    stopProcesses(false);
    return _machine.state();
}

void ProcessCheckerApplication::onStateChange(Machine*, const State& from, const State& to) {
    _logger.info("state change from '%s' to '%s'", toString(from), toString(to));
    _logger.setSubName(toString(to));
}

void ProcessCheckerApplication::onWillDoEvent(Machine*, const State& state, const Event& event) {
    _logger.info("will do event '%s' in '%s'", toString(event), toString(state));
}

void ProcessCheckerApplication::onDropEvent(Machine*, const State& state, const Event& event) {
    _logger.info("drop event '%s' in '%s'", toString(event), toString(state));
}

void ProcessCheckerApplication::handleSessionChangeEvent(SessionChangeEvent change) {
    _logger.info("Session changed to: %s", toString(change));
    _lastSessionChange = change;
    switch (change) {
        case SessionChangeEvent::Locked:
        case SessionChangeEvent::Unlocked:
        case SessionChangeEvent::SignedIn:
        case SessionChangeEvent::SignedOut:
            _uiKeepAlive = change == SessionChangeEvent::SignedIn || change == SessionChangeEvent::Unlocked;
            if (_uiKeepAlive) _bundle.forgetStarts();
            _logger.trace("handleSessionChangeEvent _uiKeepAlive:%d", _uiKeepAlive);
            push([this, change] { _machine.raiseEvent(Event::SessionChanged, change); }, Priority::Highest);
            break;
        case SessionChangeEvent::EndSession:
            push([this] { quit(); }, Priority::Highest);
            break;
        case SessionChangeEvent::PrepareToShutdown:
            _finalQuit = true;
            break;
        case SessionChangeEvent::ShutdownCancelled:
            _finalQuit = false;
            break;
        case SessionChangeEvent::ChangeSession:
        case SessionChangeEvent::None:
            break;
    }
}

void ProcessCheckerApplication::handleCustomControlMessage(CustomControlMessage message) {
    _logger.debug("Custom service control message arrived: %s", toString(message));
    switch (message) {
        case CustomControlMessage::SendCtrlAltDel:
            return _ctrlAltDelSender.send();
        case CustomControlMessage::MsiUninstallYourself:
            _msiUninstall = true;
            [[fallthrough]];
        case CustomControlMessage::UninstallYourself:
            // Who has opened the service while it was new can send this, too. Only an administrator makes
            // the mark, and the remover does so first.
            if (!isAgent() || !std::filesystem::exists(
                                  common::util::removalMark(common::util::getModuleDirectory())))
                return;
            decideRemoval();
            tellMain(CustomerUninstallRequest{}, false);
            repeat([this](int polls) { return watchRemoval(polls); }, removalPeriod);
    }
}

// From then on it holds, also through a restart of the computer.
void ProcessCheckerApplication::decideRemoval() {
    _uninstallNecessary = true;
    if (isAgent()) common::appendToOwnFile(common::util::removalMark(common::util::getModuleDirectory()), {});
}

// Whoever has asked for it has been told that it goes on. So it does without an agent that crashes or hangs.
bool ProcessCheckerApplication::watchRemoval(int polls) {
    if (_finalQuit) return false;
    if (polls < removalPolls) {
        tellMain(CustomerUninstallRequest{}, false);
        return true;
    }
    _logger.warning("The main process does not remove itself, kill it.");
    _bundle.killMainComponent();
    return false;
}

void ProcessCheckerApplication::onIpcListening(const std::string& ownName) {
    push([this, ownName] { _machine.raiseEvent(Event::IpcListening, ownName); });
}

void ProcessCheckerApplication::onIpcClientConnected(const std::string& name) {
    _logger.info("onIpcClientConnected:%s", name.c_str());
    push([this, name] { _machine.raiseEvent(Event::IpcConnected, name); });
}

void ProcessCheckerApplication::onIpcClientDisconnected(const std::string& name) {
    push([this, name] { _machine.raiseEvent(Event::IpcDisconnected, name); });
}

void ProcessCheckerApplication::onIpcClientMessageReceived(const ApplicationType& from,
                                                           const std::string& json) {
    _logger.debug("onIpcClientMessageReceived %s ", common::maskJson(json).c_str());
    // An agent speaks with two names: its own and that of the session that it runs.
    const bool isAgentsSession = isAgent() && from == ApplicationType::Attended;
    _messages.handle(isAgentsSession ? _bundle.mainComponent().type : from, json, _logger);
}

void ProcessCheckerApplication::addMessages() {
    const auto main = _bundle.mainComponent().type;
    _messages.on<ProcessVersionResponse>(main, [this](const auto&) {
        _silence = 0;
        // It works, and so does the update that it may have come with.
        if (isAgent()) common::util::settleUpdate(common::util::getModuleDirectory());
    });
    _messages.on<MediaSessionCreating>(main, [this](const auto&) {
        _logger.info("Media session creating started.");
        push([this] { _machine.raiseEvent(Event::MediaCreating); });
    });
    _messages.on<MediaSessionCreated>(main, [this](const auto&) {
        _logger.info("Media session created successfully.");
        push([this] { _machine.raiseEvent(Event::MediaCreated); });
    });
    _messages.on<QuitRequest>(main, [this](const auto& request) { onQuitRequest(request); });
    _messages.on<UpdateStatusChanged>(main, [this](const auto& update) { onUpdate(update); });
    _messages.on<DiagCommand>(main, [this](const auto& command) { obey(command); });
}

void ProcessCheckerApplication::onQuitRequest(const QuitRequest& request) {
    // What is to be uninstalled is not started again, whatever the request says: its folder is being removed.
    // Nor is what has been stopped for good while the main process was about to ask for less.
    _finalQuit |= request.finalQuit || request.uninstallNecessary;
    if (request.uninstallNecessary) decideRemoval();
    _pauseChecking = true;
    _uiKeepAlive = false;
    _logger.trace("Handle<QuitRequest> _pauseChecking:%d _uiKeepAlive:%d", _pauseChecking, _uiKeepAlive);
    _logger.info("Stop ProcessChecker request received finalquit: %d , uninstallnecessary: %d",
                 request.finalQuit, request.uninstallNecessary);
    if (_finalQuit) {
        askUiToQuit();
        _ipcController->disable();
    }
    push(
        [this] {
            _uiKeepAlive = false;
            _logger.debug("QuitRequest task uiKeepAlive:%d", _uiKeepAlive);
            _machine.raiseEvent(Event::MainApplicationStopping);
        },
        Priority::Highest);
}

void ProcessCheckerApplication::obey(const DiagCommand& command) {
    if (const auto* setting = std::get_if<SetLogLevel>(&command.command)) {
        const auto level = static_cast<common::ILogger::Level>(setting->level);
        if (level <= common::ILogger::Level::None) common::Logger::setLevel(level);
    } else if (std::holds_alternative<SimulateCrash>(command.command)) {
        _logger.info("simulate crash");
        std::raise(SIGSEGV);
    }
}

void ProcessCheckerApplication::onUpdate(const UpdateStatusChanged& update) {
    if (!isAgent()) return;
    _logger.info("Stop monitoring guarded processes");
    using Status = UpdateStatusChanged::Status;
    if (update.status != Status::Started && update.status != Status::Failed) return;
    const auto event = update.status == Status::Started ? Event::UpdateStarted : Event::UpdateFailed;
    push([this, event] { _machine.raiseEvent(event); }, Priority::Highest);
}

} // namespace solvane::processchecker
