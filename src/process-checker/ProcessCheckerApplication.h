#pragma once

#include <functional>
#include <memory>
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

// The watchdog. It starts the main process, starts it again when it ends, and ends it when it hangs; while it
// runs, the user interface beside it is kept running too. It obeys the main process, which says when an end
// is meant for good, and the Windows service that it runs as.
//
// Lives on the main loop, where nothing may block: its times are counted in polls.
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
    // The client is to be removed. Otherwise whatever has ended it is a mistake, or over soon, such as a
    // shutdown that is called off.
    bool isDone() const { return _uninstallNecessary; }

private:
    using Machine = common::FiniteStateMachine<ProcessCheckerApplication, State, Event>;
    using Priority = common::ITaskQueue::TaskPriority;

    void addTransitions();
    void addMessages();
    State OnApplicationStopped();
    State OnApplicationStoppedSessionChanged(common::SessionChangeEvent change);
    State OnApplicationStoppedIpcDisconnected(std::string peer);
    State OnIpcListening(std::string transport);
    State OnApplicationStarted();
    State OnApplicationStopping();
    State OnApplicationRunningSessionChanged(common::SessionChangeEvent change);
    State OnApplicationRunningIpcDisconnected(std::string peer);
    State OnIpcConnected(std::string peer);
    State OnMediaCreating();
    State OnMediaCreated();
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

    void onQuitRequest(const interprocess::ipcmessages::QuitRequest& request);
    void onUpdate(const interprocess::ipcmessages::UpdateStatusChanged& update);
    void obey(const interprocess::ipcmessages::DiagCommand& command);

    void handleSessionChangeEvent(common::SessionChangeEvent change);
    void handleCustomControlMessage(CustomControlMessage message);

    void queueStart(const char* reason);
    void startMainApplication();
    bool takeBackUpdate();
    // Reports the main process as stopped once it and the user interface have ended. What takes longer is
    // ended by force.
    void waitForQuitApplicationWithTimeout(int seconds);
    void onStopped();
    void killProcesses();
    // False when the main process is not linked, as at its start. It can hear of it later, or never.
    bool tellMain(const interprocess::ipcmessages::IpcMessage& message, bool orLater);
    void askUiToQuit();
    // It may have come too late to hear of the end, and nobody else would end it.
    void quitAfterUi();

    // Looks whether everything runs that should, when something may have changed; and once a second in any
    // case.
    void monitorProcesses();
    void keepUiRunning();
    // Ends a main process that hangs.
    void watchSilence();
    // Polls of a main process that may hang; true to go on.
    bool watchMediaCreation(int polls);
    bool watchStopping(int polls);
    bool watchRemoval(int polls);
    void decideRemoval();

    void push(std::function<void()> task, Priority priority = Priority::Normal);
    void repeat(std::function<bool(int polls)> poll, std::int64_t periodMs);
    bool isService() const { return _params.getBool(param::Service, false); }
    bool isAgent() const { return _bundle.mainComponent().type != helper::ApplicationType::Attended; }
    // With its user. The main process hears of that itself, and goes in a way that keeps the session: a
    // request to quit would end that, if it came first.
    bool isSigningOut() const {
        return !isService() && _lastSessionChange == common::SessionChangeEvent::SignedOut;
    }
    // As other processes have noted it by now.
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
    bool _uiKeepAlive = true;
    // While it is set, nobody looks whether the processes run.
    bool _pauseChecking = true;
    // The next end of the main process is meant for good.
    bool _finalQuit = false;
    bool _uninstallNecessary = false;
    // The Windows installer is removing the client and looks after its own entry.
    bool _msiUninstall = false;
    common::SessionChangeEvent _lastSessionChange = common::SessionChangeEvent::None;
    // Several events may ask for the same start.
    bool _isStartQueued = false;
    // For how many polls the main process has said nothing.
    int _silence = 0;
    // Only the latest wait for an end counts, and only until the next start; so does an update's time limit.
    int _quitWait = 0;
    int _update = 0;
};

// Null when there is nothing to watch.
std::unique_ptr<ProcessCheckerApplication> createProcessCheckerApplication(
    const common::IApplication::Arguments& arguments, common::ITaskScheduler& scheduler,
    common::IParams& params, helper::ApplicationBundle& bundle, QtCorePlatform& platform);

} // namespace solvane::processchecker
