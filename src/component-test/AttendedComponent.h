#pragma once

#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include <rapidjson/document.h>

#include "common/logging/Logger.h"
#include "component-test/FakeMessages.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace componenttest {

// Plays the servers, the technician and the customer of an attended session, while the client's own processes
// run. It remembers what the processes report.
//
// Used on the test's thread. Events arrive on other threads.
class AttendedComponent final : private interprocess::IIpcControllerClient {
public:
    using SessionChange = interprocess::ipcmessages::SessionChange;
    using ScreenShareState = interprocess::ipcmessages::ScreenShareState;
    using Kind = helper::ApplicationType;
    // Runs a function on the main thread and waits for its end.
    using OnMainThread = std::function<void(const std::function<void()>&)>;
    // Makes the servers report that the session is recorded.
    using Record = std::function<void()>;
    // Returns the journal of the simulated computer: a line for each action that was only simulated.
    using ReadJournal = std::function<std::string()>;

    AttendedComponent(interprocess::IIpcController& ipcController, OnMainThread onMainThread, Record record,
                      ReadJournal readJournal);
    ~AttendedComponent() override;

    // Actions
    bool start();
    void putInPickedUpState();
    // Types the text, with a message for each character.
    void injectRcEvents(const char* text);
    void requestFileBrowserPermission();
    void enableClipboardSync();
    void setClipboardText(const std::string& text);
    void sendSystemInfoPolling(bool start);
    void simulateIceConnectionFailure();
    void sendSessionChangeEvent(const SessionChange& event, const Kind& target);
    void sendElevationRequest();
    void sendCtrlAltDel();
    void sendRebootCommand();
    void endSessionAsAgent();
    void endSessionAsCustomer();
    void changeScreenShareState(const ScreenShareState& state);
    void simulateCrash(const Kind& target);
    void crashProcesses();
    void changeMockUiAnswer(std::int32_t component, bool answer);
    void resetState(bool keepProcessCheckerConnected);
    void resetIpcState();
    void logState();

    // Makes the processes connect to this one, now and after a restart.
    void connect();

    // Queries
    bool serviceStarted() const;
    bool uiStarted() const;
    bool sessionAccepted() const;
    bool pongReceived() const;
    bool isElevated() const;
    bool isIpcDisconnected() const;
    bool isIpcConnected() const;
    bool isAttendedIpcConnected() const;
    bool isInPickedUpState() const;
    bool wasRcEventsApplied() const;
    bool wasCtrlAltDelApplied() const;
    bool checkSystemInfoArrived() const;
    bool checkResetMediaArrived() const;
    bool checkRestartMessageReceived() const;
    bool didRecordingStarted() const;
    bool checkFileBrowserPermission(bool granted) const;
    bool sessionChangeEventReceived(const SessionChange& event) const;
    bool checkScreenSharingPauseReceivedToBackend() const;
    bool checkScreenSharingResumeReceivedToBackend() const;
    bool checkScreenSharingPauseReceivedToMedia() const;
    bool checkScreenSharingResumeReceivedToMedia() const;
    bool attendedGracefullyQuit() const;
    // Whether the chat window has the expected number of lines with this text, each of them once.
    bool checkChatLines(const std::string& text, int count);

    // Handles a message of the client to the servers.
    void onClientMessage(const rapidjson::Value& message);

    // The number of chat lines before the customer ends the session of the stress test.
    std::int32_t stressParameter = 0;

private:
    enum class FileBrowserPermissionState : std::uint8_t { Pending, Granted, Denied };

    struct State {
        std::string toString() const;

        std::set<std::string> checkpoints;
        std::vector<FileBrowserPermissionState> permissions;
        std::vector<SessionChange> sessionChangeEvents;
        std::string latestClipboardText;
        std::int32_t heartbeatCount = 0;
        std::int32_t systemInfoCount = 0;
        std::int32_t appliedRcEventCount = 0;
        mutable bool ctrlAltDelApplied = false;
        bool recordingStarted = false;
        bool endReceived = false;
        bool forceEndReceived = false;
        bool resetMediaConnectionRequested = false;
        bool restartMessagesArrived = false;
        bool inPickedUpState = false;
        bool attendedConnected = false;
        bool uiConnected = false;
        bool processCheckerConnected = false;
        bool componentsConnected = false;
        bool screenSharingPauseReceivedToBackend = false;
        bool screenSharingResumeReceivedToBackend = false;
        bool screenSharingPauseReceivedToMedia = false;
        bool screenSharingResumeReceivedToMedia = false;
        bool attendedGracefullyQuit = false;
    };

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;

    void send(Kind to, const interprocess::ipcmessages::IpcMessage& message, bool isSync = false);
    void sendAsServer(const Bytes& message, bool isSync);
    void sendAsPage(const Bytes& message);
    void setConnected(const std::string& name, bool isConnected);
    void takeSessionEvent(const rapidjson::Value& payload);
    void takeStatus(const rapidjson::Value& payload);

    template <typename T>
    T read(T State::*member) const {
        const std::lock_guard lock(_mutex);
        return _state.*member;
    }
    bool hasCheckpoint(const char* name) const;
    std::size_t countCtrlAltDels() const;

    mutable common::Logger _logger{"AttendedComponent"};
    interprocess::IIpcController& _ipcController;
    const OnMainThread _onMainThread;
    const Record _record;
    const ReadJournal _readJournal;
    // The number of requests before the last action. Later ones are the answer to it.
    std::size_t _earlierCtrlAltDels = 0;
    mutable std::mutex _mutex;
    State _state;
};

} // namespace componenttest
