#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "application/Application.h"
#include "common/events/EventBus.h"
#include "common/events/FiniteStateMachine.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "interprocess/IpcMessageHandlers.h"
#include "process-checker/ProcessApplicationState.h"
#include "system/ApplicationBundle.h"
#include "system/CtrlAltDelSender.h"
#include "system/CustomControlMessage.h"
#include "system/ProcessEnd.h"

namespace solvane::processchecker {

// The watchdog. It keeps the main process running, and the windows beside it, and ends a main process that
// hangs. The main process says when its end is meant for good.
//
// Lives on the main loop, where nothing may block.
class ProcessCheckerApplication final
    : public common::Application,
      private interprocess::IIpcControllerClient,
      private common::FiniteStateMachineDelegate<ProcessCheckerApplication, State, Event> {
public:
    ProcessCheckerApplication(Arguments arguments, common::ITaskScheduler& scheduler, common::IParams& params,
                              helper::ApplicationBundle& bundle, QtCorePlatform& platform);
    // Without a service, removes what would start the client again, if the main process has asked for it.
    ~ProcessCheckerApplication() override;

    // False when the customer's session has ended for good, or the agent is to go: there is nothing to watch
    // then.
    bool start() override;
    void quit() override;
    // Asks the main process to end. After a final stop the watchdog quits as well.
    void stopProcesses(bool final);
    // The client is to be removed. Any other end is a mistake, or a shutdown that may be called off.
    bool isDone() const { return _uninstallNecessary; }

private:
    using Machine = common::FiniteStateMachine<ProcessCheckerApplication, State, Event>;
    using Clock = std::chrono::steady_clock;

    // Compares what should run with what runs, and takes one step from there. Called whenever either may have
    // changed. Until all is as it should be, it looks again every second.
    void step();
    void lookAgain();
    void endWhatHangs();
    void startMainApplication();
    bool takeBackUpdate();
    // False when it has to be tried again.
    bool startUi();

    void addTransitions();
    State OnApplicationStopped();
    State OnApplicationStoppedSessionChanged(common::SessionChangeEvent) { return _machine.state(); }
    State OnApplicationStoppedIpcDisconnected(std::string peer);
    State OnIpcListening(std::string transport);
    State OnApplicationStarted() { return State::ApplicationStarted; }
    State OnApplicationStopping() { return State::ApplicationStopping; }
    State OnApplicationRunningSessionChanged(common::SessionChangeEvent change);
    State OnApplicationRunningIpcDisconnected(std::string peer);
    State OnIpcConnected(std::string peer);
    State OnMediaCreating() { return State::MediaCreating; }
    State OnMediaCreated() { return State::MediaCreated; }
    State OnUpdateStarted();
    State OnUpdateFailed();

    // FiniteStateMachineDelegate
    void onStateChange(Machine* machine, const State& from, const State& to) override;
    void onWillDoEvent(Machine* machine, const State& state, const Event& event) override;
    void onDropEvent(Machine* machine, const State& state, const Event& event) override;

    // IIpcControllerClient
    void onIpcListening(const std::string& ownName) override;
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    void addMessages();
    void onQuitRequest(const interprocess::ipcmessages::QuitRequest& request);
    void onUpdate(const interprocess::ipcmessages::UpdateStatusChanged& update);
    void obey(const interprocess::ipcmessages::DiagCommand& command);
    void handleSessionChangeEvent(common::SessionChangeEvent change);
    void handleCustomControlMessage(CustomControlMessage message);
    void decideRemoval();

    // Every ten seconds of a main process's life. False once another one has taken its place.
    bool watch(DWORD mainProcess, int polls);
    // A main process that has not answered by then hangs.
    void expectAnswer(std::chrono::seconds limit = std::chrono::seconds(50));
    // False when the main process is not linked, as at its start. It can hear of it later, or never.
    bool tellMain(const interprocess::ipcmessages::IpcMessage& message, bool orLater);
    void askUiToQuit();

    // Takes a step later, after a task if there is one.
    void push(std::function<void()> task = {}, std::int64_t delayMs = 0);
    template <typename... Arguments>
    void raise(Event event, Arguments... arguments) {
        push([this, event, arguments...] { _machine.raiseEvent(event, arguments...); });
    }
    bool isService() const { return _params.getBool(param::Service, false); }
    bool isAgent() const { return _bundle.mainComponent().type != helper::ApplicationType::Attended; }
    // A main process that crashes can't say that it ends for good: its session is over, or a service has come
    // for it and waits for this end.
    bool isOver() const;
    bool hasServiceCome() const;

    common::Logger _logger;
    common::ITaskScheduler& _scheduler;
    helper::ApplicationBundle& _bundle;
    common::CtrlAltDelSender _ctrlAltDelSender;
    Machine _machine;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    const std::unique_ptr<interprocess::IIpcController> _ipcController;
    interprocess::IpcMessageHandlers _messages;
    std::vector<common::events::IEventBus::Connection> _subscriptions;

    common::util::ProcessEnd _mainEnd;
    common::util::ProcessEnd _uiEnd;

    bool _isQuitting = false;
    // The next end of the main process is meant for good.
    bool _finalQuit = false;
    bool _uninstallNecessary = false;
    // This process has come with an update, which stays once the main process has answered.
    bool _isOnTrial = false;
    // The Windows installer is removing the client and looks after its own entry.
    bool _msiUninstall = false;
    // Not from the moment in which the user locks the screen or signs out.
    bool _uiKeepAlive = true;
    bool _willLookAgain = false;
    Clock::time_point _stateSince = Clock::now();
    Clock::time_point _answerDue = Clock::time_point::max();
    std::optional<Clock::time_point> _updateSince;
};

// Null when there is nothing to watch.
std::unique_ptr<ProcessCheckerApplication> createProcessCheckerApplication(
    const common::IApplication::Arguments& arguments, common::ITaskScheduler& scheduler,
    common::IParams& params, helper::ApplicationBundle& bundle, QtCorePlatform& platform);

} // namespace solvane::processchecker
