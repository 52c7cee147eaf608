#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>

#include "common/events/EventBus.h"
#include "common/events/FiniteStateMachine.h"
#include "common/events/SessionChangeEvent.h"
#include "common/events/Stoppable.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "session/ChatLog.h"
#include "session/ISessionController.h"
#include "session/IncomingMessages.h"
#include "session/LogonScreen.h"
#include "session/RemoteControlPauses.h"
#include "session/SessionParams.h"
#include "session/SystemData.h"
#include "session/files/FileTransfers.h"
#include "system/UnreturnedItems.h"

namespace solvane::service {

// Marks the session's question for a proxy's password, and the answer to it.
inline constexpr char proxyQuestionOrigin[] = "sessionConnect";

// The session's state machine, between the servers and the client's processes. Everything that happens is an
// event, raised by a task of its queue, and each handler returns the next state.
class SessionController final
    : public ISessionController,
      public common::Stoppable,
      private common::FiniteStateMachineDelegate<SessionController, ISessionController::State,
                                                 ISessionController::Event>,
      private common::IConnectionControllerDelegate,
      private interprocess::IIpcControllerClient {
public:
    using State = ISessionController::State;
    using Event = ISessionController::Event;
    using Bytes = common::Bytes;
    using StopType = common::AttendedStopReasonType;

    // All but the connection controller must outlive the session.
    SessionController(common::ITaskScheduler& scheduler,
                      std::unique_ptr<common::IConnectionController> connectionController,
                      SessionParams& params, consent::TechnicianRights& rights, common::ISafeStore& answers,
                      common::ISafeStore& chat, interprocess::IIpcController& ipcController,
                      IFileManager& fileManager);
    ~SessionController() override;

    bool stop() override;
    void startSession() { post(Event::StartSession); }
    // The customer's clipboard has the technician's text, which is to be pasted.
    void forcePaste() { post(Event::ForcePaste); }
    // Returns when the last message is out, since the system may end this process at any moment. Other tasks
    // run meanwhile.
    void stopSessionNow(StopType type);

    // ISessionController
    void stopSession(StopType type) override { post(Event::StopSession, type); }
    void sendChatMessage(const std::string& text) override;
    void sendSystemMessageToUi(const ChatLog::SystemMessage& message) override {
        post(Event::SendSystemMessageToUi, message);
    }
    void sendChatHistory() override { post(Event::SendChatHistory); }
    void remoteControlAnswered(bool isDeclined, bool hasTimedOut) override;
    void clipboardChanged(const std::string& text) override;
    void filesAnswered(bool isAllowed) override { post(Event::FileBrowserPermissionResponse, isAllowed); }
    void requestFileSend(const std::string& path) override { post(Event::FileSendRequest, path); }
    void cancelFileSend(const std::string& guid) override { post(Event::FileSendCancelled, guid); }
    void requestFileDownload(const std::string& guid, const std::string& path,
                             std::int64_t replacedTime) override {
        post(Event::FileDownloadRequested, guid, IFileManager::Place{path, replacedTime});
    }
    void sendTransferGuid(const common::FileTransferInfo& info) override {
        post(Event::SendTransferGuid, info);
    }
    void sendServiceStatus(const ServiceStatus& status) override { post(Event::SendServiceStatus, status); }
    bool isLinkBehind() const override { return _connectionController->isBehind(); }
    void sendSystemInfo(const platform::SystemParameters& parameters) override;
    void sendProcessorUsage(double percent) override;
    void sendProcessPerformanceInfos(const std::vector<platform::ProcessPerformanceInfo>& processes) override;
    void sendNetworkUsage(const platform::TrafficInfo& traffic) override;
    void sendUnattendedInstallStatus(SolvaneProtocol::UnattendedInstallState status) override;
    void sendWallpaperResult(bool isSucceeded) override;
    void autologon(AutologonEvent event) override;
    void sendVDKV4AutoLoginAvailable(const std::wstring& domain, const std::wstring& user) override;
    void sendVDKV4AutoLoginUnavailable() override;
    void eventBlockSendingFailed(const std::string& error) override;

    // -- What the remote control reports
    void sendMediaMessage(const std::string& signal);
    void resetMediaConnection();
    void sendInputFail(bool isFailing);
    void customerControllingAction(bool isInProgress);
    void sendScreenBlankingResult(bool isBlanked) { post(Event::ScreenBlankingResult, isBlanked); }
    void reportFatalError(const interprocess::ipcmessages::FatalError& error);

    // -- For IncomingMessages
    template <typename... Arguments>
    void post(Event event, Arguments... arguments);
    // Raises the event at once, since the next message may rely on it.
    template <typename... Arguments>
    void raise(Event event, const Arguments&... arguments) {
        _machine.raiseEvent(event, arguments...);
    }
    void send(const Bytes& message, common::IConnectionController::Completion completion = {});
    void sendScreenShareCommand(bool isPaused);
    void onHeartbeat() { _lastHeartbeat = Clock::now(); }
    void onRejected();
    // The servers have accepted the client, and the session's history is known.
    void onAccepted();
    bool isAccepted() const { return _isAccepted; }
    // To be called for each link, once it is known whether the technician shows a screen.
    void startRemoteControl();
    // Asks the customer whether the technician may help, in the place of a former question.
    void askCustomer(const std::string& technician);
    // A technician helps, so the answer to the former question is not sent again.
    void forgetPermissionAnswer() { _permissionAnswer = {}; }
    // A technician has picked the session up without waiting for an answer.
    void endPermissionRequest() { _isPermissionAwaited = false; }
    // A remote access has begun. The chat tells the customer.
    void accessBegins(bool isHistory);
    void requestFileBrowserPermission();
    void sendFolderContent(const std::string& path);
    void refuseFolder(const std::string& path);
    void sendRequestedFile(const std::string& path);
    // Tells the technician that the customer's files are closed.
    State declineFiles();
    FileTransfers& files() { return _files; }
    ChatLog& chat() { return _chat; }

private:
    using Machine = common::FiniteStateMachine<SessionController, State, Event>;
    using Clock = std::chrono::steady_clock;
    using LogonState = LogonScreen::State;
    using Obstacle = consent::Obstacle;
    using PauseReason = RemoteControlPauses::Reason;

    // SessionStates.cpp
    void addTransitions();
    State start();
    State onLinkConnected(std::string proxyHost, std::uint16_t proxyPort, std::string proxyUser,
                          std::string proxyPassword);
    State onLinkDisconnected(bool willReconnect);
    State onHeartbeatTimeout();
    State pickUp();
    State hold();
    State askForRemoteControl(std::string technician);
    State halt();
    State onStillHalted(bool willReconnect);
    State keepProxyPassword(interprocess::ipcmessages::ProxyPasswordResponse response);
    State onProxyPassword(interprocess::ipcmessages::ProxyPasswordResponse response);
    State onEnded(SolvaneProtocol::Session::SessionEvents::EndReason reason);
    State stopping(StopType type);
    State stopEarly(StopType type);
    State onStopped(bool willReconnect);
    void askForPassword();
    void startHeartbeats();
    void startInputFailChecking();
    void endChecks();
    State enterDisconnecting(StopType type);
    void closeLink();
    Bytes closingMessage(StopType type) const;

    // SessionRelays.cpp
    State relay(Bytes message);
    State setPause(PauseReason reason, bool holds);
    State showSystemMessage(ChatLog::SystemMessage message);
    State showChatMessage(ChatLog::ChatMessage message);
    State showHistory();
    void sendSystemData(Event event, const platform::SystemData& data, const char* what = nullptr);
    State relayReport(Bytes message, std::string trace);
    State startSystemInfoPolling();
    State stopSystemInfoPolling();
    State onServiceStatus(ServiceStatus status);
    State onUnheardServiceStatus(ServiceStatus status);
    State onScreenShare();
    State onScreenBlanked(bool isBlanked);
    State onFatalError(interprocess::ipcmessages::FatalError error);
    State onMediaSignal(std::string signal);
    State onForcePaste();
    State sendRemoteControlState();
    void onCustomerWrites(const interprocess::ipcmessages::ChatMessage& line);

    // SessionFiles.cpp
    State askForFiles();
    State onFilesAnswer(bool isAllowed);
    void sayFilesAnswer();
    State prepareFile(std::string path);
    State offerFile(common::FileTransferInfo info);
    State cancelFile(std::string guid);
    State downloadFile(std::string guid, IFileManager::Place place);

    // FiniteStateMachineDelegate
    void onStateChange(Machine*, const State& from, const State& to) override;
    void onWillDoEvent(Machine*, const State& state, const Event& event) override;
    void onDropEvent(Machine*, const State& state, const Event& event) override;

    // IConnectionControllerDelegate
    void onConnected(const std::string& proxyHost, std::uint16_t proxyPort, const std::wstring& proxyUser,
                     const std::wstring& proxyPassword) override;
    void onDisconnected(bool willReconnect) override;
    void onMessage(const Bytes& message) override;
    void onProxyAuthenticationRequired(const std::string& proxy) override;

    // IIpcControllerClient. New windows ask for the chat.
    void onIpcClientConnected(const std::string& name) override { onWindowsChange(name); }
    void onIpcLinkLost(const std::string& name) override { onWindowsChange(name); }
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override {
        _messages.handle(from, json, _logger);
    }

    void onWindowsChange(const std::string& process);
    void onRightsChanged();
    void tellAccess();
    void handleSessionChangeEvent(common::SessionChangeEvent change);
    void report(const char* tag, std::map<std::string, common::metrics::MetricValue> values = {});

    common::ITaskScheduler& _scheduler;
    SessionParams& _params;
    consent::TechnicianRights& _rights;
    consent::TechnicianRights::Subscription _rightsChanges;
    interprocess::IIpcController& _ipcController;
    IFileManager& _fileManager;
    common::Logger _logger{"SessionController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    // Shared with the folders that are still being listed.
    const std::shared_ptr<common::ITaskQueue> _taskQueue;
    Machine _machine{this};
    ChatLog _chat;
    FileTransfers _files;
    IncomingMessages _incoming;
    interprocess::IpcMessageHandlers _messages;
    common::events::IEventBus::Connection _sessionChanges;

    StopType _stopType = StopType::None;
    // The last message has been sent, or can't be.
    bool _isConnectionStopped = false;
    LogonScreen _logonScreen;

    // The number of the link. It grows at the start and at the end of each link, so that checks and answers
    // for a former link are ignored.
    int _link = 0;
    bool _isAccepted = false;
    // The chat is known up to the end of the last accepted link.
    bool _isChatKnown = false;
    Clock::time_point _lastHeartbeat;

    RemoteControlPauses _pauses;
    // The servers show the customer's pause.
    bool _isPauseTold = false;
    // The latest answer to a request for control was a no, and no technician has come since.
    bool _isDenied = false;
    // The customer has ended the session, perhaps in the former process.
    bool _isOver = false;
    // A technician has asked for the control, and gets the customer's answer.
    bool _isPermissionAwaited = false;
    // Sent again over each new link until a technician helps: the last link may have died with it.
    Bytes _permissionAnswer;
    // The technician who waits for the customer's answer about the files.
    std::optional<std::string> _filesAskedFor;
    bool _isFileAnswerUnsaid = false;
    std::string _proxy;
    common::UnreturnedItems _unreturnedLines;
    // The ids of the lines that the customer has written, also to the former process.
    std::unordered_set<std::string> _writtenLines;

    // The last member is destroyed first. Its destructor may still call back into the others.
    const std::unique_ptr<common::IConnectionController> _connectionController;
};

template <typename... Arguments>
void SessionController::post(Event event, Arguments... arguments) {
    _taskQueue->push([this, event, arguments = std::make_tuple(std::move(arguments)...)] {
        std::apply([&](const auto&... values) { _machine.raiseEvent(event, values...); }, arguments);
    });
}

} // namespace solvane::service
