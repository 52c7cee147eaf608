#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/events/EventBus.h"
#include "common/events/FiniteStateMachine.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "process-checker/ProcessApplicationState.h"
#include "qt-platform/QtCorePlatform.h"
#include "system/ApplicationBundle.h"
#include "system/CtrlAltDelSender.h"
#include "system/ProcessEnd.h"
#include "system/Services.h"

namespace solvane::processchecker {

// The process checker. It keeps the main process and the windows running, and ends a main process that hangs.
// The main process tells it when its end is meant for good.
//
// Lives on the main loop, where nothing may block.
class ProcessCheckerApplication final
    : private interprocess::IIpcControllerClient,
      private common::FiniteStateMachineDelegate<ProcessCheckerApplication, State, Event> {
public:
    ProcessCheckerApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                              helper::ApplicationBundle& bundle, QtCorePlatform& platform);
    // Without a Windows service, it removes what would start the client again, if the main process has asked
    // for that.
    ~ProcessCheckerApplication() override;

    // False when there is nothing to watch: the customer's session is over, or the agent is to be removed.
    bool start();
    void quit();
    // Asks the main process to end. After a final stop, the process checker ends, too.
    void stopProcesses(bool final);
    // Whether the client is to be removed. Any other end is a mistake, or a shutdown that may be called off.
    bool isDone() const { return _uninstallNecessary; }

private:
    using Machine = common::FiniteStateMachine<ProcessCheckerApplication, State, Event>;
    using Clock = std::chrono::steady_clock;

    // Compares what should run with what runs, and takes one step towards it. Called whenever either may have
    // changed, and every second until both are the same.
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
    void handleCustomControlMessage(common::serviceutils::CustomControl control);
    void decideRemoval();

    // Called every ten seconds while this main process runs. False once it has ended.
    bool watch(DWORD mainProcess, int polls);
    // Asks the main process for an answer. Without one within this time, it hangs.
    void expectAnswer(std::chrono::seconds limit = std::chrono::seconds(50));
    // False when the main process has no link, as at its start. Then it hears this later, or never.
    bool tellMain(const interprocess::ipcmessages::IpcMessage& message, bool orLater);
    void askUiToQuit();

    // Takes a step after this time, and the task before it.
    void push(std::function<void()> task = {}, std::int64_t delayMs = 0);
    template <typename... Arguments>
    void raise(Event event, Arguments... arguments) {
        push([this, event, arguments...] { _machine.raiseEvent(event, arguments...); });
    }
    bool isService() const { return _params.getBool(param::Service, false); }
    bool isAgent() const { return _bundle.mainComponent().type != helper::ApplicationType::Attended; }
    // Whether the end of the main process is for good although it has not said so: its session is over, or a
    // Windows service has come in its place and waits for this end.
    bool isOver() const;
    bool hasServiceCome() const;

    common::Logger _logger;
    common::ITaskScheduler& _scheduler;
    common::IParams& _params;
    helper::ApplicationBundle& _bundle;
    common::CtrlAltDelSender _ctrlAltDelSender;
    Machine _machine;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    const std::unique_ptr<interprocess::IIpcController> _ipcController;
    interprocess::IpcMessageHandlers _messages;

    common::util::ProcessEnd _mainEnd;
    common::util::ProcessEnd _uiEnd;

    bool _isQuitting = false;
    // The next end of the main process is for good.
    bool _finalQuit = false;
    bool _uninstallNecessary = false;
    // This process checker belongs to an update. The update stays once the main process has answered.
    bool _isOnTrial = false;
    // The Windows installer is removing the client and looks after its own entry.
    bool _msiUninstall = false;
    // False from a lock or a sign-out until the next unlock or sign-in.
    bool _uiKeepAlive = true;
    bool _willLookAgain = false;
    Clock::time_point _stateSince = Clock::now();
    Clock::time_point _answerDue = Clock::time_point::max();
    std::optional<Clock::time_point> _updateSince;
    std::vector<common::events::IEventBus::Connection> _subscriptions;
};

} // namespace solvane::processchecker
