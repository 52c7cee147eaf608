// What ProcessCheckerApplication hears from Windows and from the other processes, and the table of its
// states.

#include <csignal>
#include <filesystem>
#include <utility>

#include "common/Files.h"
#include "common/Folders.h"
#include "common/logging/Masking.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "process-checker/ProcessCheckerApplication.h"
#include "system/AgentPrograms.h"
#include "text/NameOf.h"

using common::SessionChangeEvent;
using common::serviceutils::CustomControl;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace solvane::processchecker {
namespace {

constexpr std::int64_t firstQuestionMs = 2000, longestRemovalMs = 15'000;
// After a customer's no. A main process that takes longer is ended, and the next one begins with the no.
constexpr std::chrono::seconds longestObedience(2);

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
    if (isOver() || hasServiceCome()) _finalQuit = _uninstallNecessary = true;
    // The loss of its link may be reported only when the next main process runs.
    const auto& main = _bundle.mainComponent();
    if (main.isConnected) _bundle.onIpcStateChanged(helper::toString(main.type), false);
    if (_finalQuit) askUiToQuit();
    return State::ApplicationStopped;
}

State ProcessCheckerApplication::OnApplicationStoppedIpcDisconnected(std::string peer) {
    _bundle.onIpcStateChanged(peer, false);
    return _machine.state();
}

State ProcessCheckerApplication::OnIpcListening(std::string transport) {
    _logger.info("OnIpcListening: %s", transport.c_str());
    return _machine.state();
}

State ProcessCheckerApplication::OnApplicationRunningSessionChanged(SessionChangeEvent change) {
    _logger.info("Restart monitoring the processes");
    // The main process hears of the sign-out, too, and ends in a way that keeps the session.
    if (!isService() && change == SessionChangeEvent::SignedOut) {
        askUiToQuit();
        return State::ApplicationStopping;
    }
    // An end for good takes time: it removes the client, restarts the computer, or locks a screen that the
    // technician has unlocked.
    if (_machine.state() == State::ApplicationStopping && !_finalQuit) {
        _bundle.killMainComponent();
        _bundle.killUiComponent();
    }
    return _machine.state();
}

State ProcessCheckerApplication::OnApplicationRunningIpcDisconnected(std::string peer) {
    _logger.debug("IPC disconnected from %s", peer.c_str());
    const bool mainIsLost = _bundle.isMainComponent(peer) && _bundle.mainComponent().isConnected;
    _bundle.onIpcStateChanged(peer, false);
    return mainIsLost ? OnApplicationStopped() : _machine.state();
}

State ProcessCheckerApplication::OnIpcConnected(std::string peer) {
    _logger.debug("OnIpcConnected:%s", peer.c_str());
    _bundle.onIpcStateChanged(peer, true);
    if (_bundle.isMainComponent(peer)) {
        _uiKeepAlive = true;
        _answerDue = Clock::time_point::max();
        // An installation waits for this answer. An agent that crashes right after each start must not give
        // it.
        push(
            [this, process = _bundle.mainComponent().processId] {
                if (_mainEnd.isRunning(process)) expectAnswer();
            },
            firstQuestionMs);
    }
    return _machine.state();
}

State ProcessCheckerApplication::OnUpdateStarted() {
    _updateSince = Clock::now();
    return _machine.state();
}

State ProcessCheckerApplication::OnUpdateFailed() {
    // A restart would interrupt a session. It has to wait until that is over.
    std::error_code unknown;
    if (std::filesystem::exists(common::sessionFile, unknown)) return OnUpdateStarted();
    _updateSince.reset();
    stopProcesses(false);
    return _machine.state();
}

void ProcessCheckerApplication::onStateChange(Machine*, const State& from, const State& to) {
    _logger.info("state change from '%s' to '%s'", toString(from), toString(to));
    _logger.setSubName(toString(to));
    _stateSince = Clock::now();
}

void ProcessCheckerApplication::onWillDoEvent(Machine*, const State& state, const Event& event) {
    _logger.info("will do event '%s' in '%s'", toString(event), toString(state));
}

void ProcessCheckerApplication::onDropEvent(Machine*, const State& state, const Event& event) {
    _logger.info("drop event '%s' in '%s'", toString(event), toString(state));
}

void ProcessCheckerApplication::handleSessionChangeEvent(SessionChangeEvent change) {
    _logger.info("Session changed to: %s", toString(change));
    switch (change) {
        case SessionChangeEvent::Locked:
        case SessionChangeEvent::Unlocked:
        case SessionChangeEvent::SignedIn:
        case SessionChangeEvent::SignedOut:
            _uiKeepAlive = change == SessionChangeEvent::SignedIn || change == SessionChangeEvent::Unlocked;
            if (_uiKeepAlive) _bundle.forgetStarts();
            // The next sign-in starts the client anew.
            if (!isService() && change == SessionChangeEvent::SignedOut) _finalQuit = true;
            raise(Event::SessionChanged, change);
            break;
        case SessionChangeEvent::EndSession:
            push([this] { quit(); });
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

void ProcessCheckerApplication::handleCustomControlMessage(CustomControl control) {
    constexpr const char* names[] = {"SendCtrlAltDel", "UninstallYourself", "MsiUninstallYourself"};
    _logger.debug("Custom service control message arrived: %s",
                  text::nameOf(static_cast<DWORD>(control) - SERVICE_CONTROL_USER, names));
    switch (control) {
        case CustomControl::SendCtrlAltDel:
            return _ctrlAltDelSender.send();
        case CustomControl::MsiUninstallYourself:
            _msiUninstall = true;
            [[fallthrough]];
        case CustomControl::UninstallYourself:
            if (!isAgent()) return;
            decideRemoval();
            tellMain(CustomerUninstallRequest{}, true);
            // The user has read that the agent is being removed. So it is removed even if it hangs.
            push(
                [this] {
                    if (!_finalQuit) _bundle.killMainComponent();
                },
                longestRemovalMs);
    }
}

// The mark makes the removal go on after a restart of the computer.
void ProcessCheckerApplication::decideRemoval() {
    _uninstallNecessary = true;
    if (isAgent()) common::appendToFile(common::util::removalMark(common::util::getModuleDirectory()), {});
}

void ProcessCheckerApplication::onIpcListening(const std::string& ownName) {
    raise(Event::IpcListening, ownName);
}

void ProcessCheckerApplication::onIpcClientConnected(const std::string& name) {
    _logger.info("onIpcClientConnected:%s", name.c_str());
    raise(Event::IpcConnected, name);
}

void ProcessCheckerApplication::onIpcClientDisconnected(const std::string& name) {
    raise(Event::IpcDisconnected, name);
}

void ProcessCheckerApplication::onIpcClientMessageReceived(const ApplicationType& from,
                                                           const std::string& json) {
    _logger.debug("onIpcClientMessageReceived %s ", common::maskJson(json).c_str());
    // An agent has two names: its own, and that of a session's main process while it runs a session.
    const bool isAgentsSession = isAgent() && from == ApplicationType::Attended;
    _messages.handle(isAgentsSession ? _bundle.mainComponent().type : from, json, _logger);
}

void ProcessCheckerApplication::addMessages() {
    const auto main = _bundle.mainComponent().type;
    _messages.on<ProcessVersionResponse>(main, [this](const auto&) {
        _answerDue = Clock::time_point::max();
        // The main process works. So an update that it has come with is good.
        if (std::exchange(_isOnTrial, false)) common::util::settleUpdate(common::util::getModuleDirectory());
    });
    _messages.on<MediaSessionCreating>(main, [this](const auto&) {
        _logger.info("Media session creating started.");
        raise(Event::MediaCreating);
    });
    _messages.on<MediaSessionCreated>(main, [this](const auto&) {
        _logger.info("Media session created successfully.");
        raise(Event::MediaCreated);
    });
    _messages.on<QuitRequest>(main, [this](const auto& request) { onQuitRequest(request); });
    _messages.on<UpdateStatusChanged>(main, [this](const auto& update) { onUpdate(update); });
    _messages.on<DiagCommand>(main, [this](const auto& command) { obey(command); });
    _messages.on<ScreenShare>(ApplicationType::AttendedUi, [this](const auto& share) {
        if (share.state != ScreenShareState::CustomerPaused) return;
        expectAnswer(longestObedience);
        push();
    });
}

void ProcessCheckerApplication::onQuitRequest(const QuitRequest& request) {
    // Once an end is for good, it stays so: the client's folder may already be on its way out.
    _finalQuit |= request.finalQuit || request.uninstallNecessary;
    if (request.uninstallNecessary) decideRemoval();
    _logger.info("Stop ProcessChecker request received finalquit: %d , uninstallnecessary: %d",
                 request.finalQuit, request.uninstallNecessary);
    if (_finalQuit) {
        askUiToQuit();
        _ipcController->disable();
    }
    raise(Event::MainApplicationStopping);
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
    raise(event);
}

} // namespace solvane::processchecker
