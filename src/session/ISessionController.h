#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "common/FileTransferInfo.h"
#include "common/events/Observable.h"
#include "interprocess/messages/AttendedMessages.h"
#include "session/AttendedStopReason.h"
#include "session/ISessionControllerClient.h"
#include "system/SystemParameters.h"

// Declared here, so that not everybody needs the whole protocol.
namespace SolvaneProtocol {
enum class CredentialsReason : std::int32_t;
enum class UnattendedInstallState : std::int32_t;
} // namespace SolvaneProtocol

namespace solvane::service {

using SolvaneProtocol::CredentialsReason;

// How far the client has come on its way into service mode.
struct CredentialsNeeded {
    CredentialsReason reason{};
};
struct WaitingForCustomerToAcceptUAC {};
struct ElevationStarted {};
struct ElevationFailed {
    bool customerDeclined = false;
};
struct AlreadyElevated {};
using ServiceStatus = std::variant<CredentialsNeeded, WaitingForCustomerToAcceptUAC, ElevationStarted,
                                   ElevationFailed, AlreadyElevated>;

// The session with the servers, of which the main process has one. The calls come into effect later, in a
// task, and only in a state that has a transition for them.
class ISessionController : public common::Observable<ISessionControllerClient> {
public:
    enum class State {
        Init,
        // The link is being opened, for the first time or again.
        Connecting,
        // The servers know the client. No technician has picked the session up, or it is on hold.
        Connected,
        // A technician helps.
        PickedUp,
        Disconnecting,
        Done,
        // The customer is being asked for the proxy's password.
        Halted,
    };

    enum class Event {
        StartSession,
        StopSession,
        Connected,
        Disconnected,
        HeartbeatTimeout,
        RemoteControlPermissionRequest,
        PickedUp,
        Ended,
        Hold,
        ReceiveMediaMessage,
        SendMediaMessage,
        SendTransferGuid,
        SendChatHistory,
        SendChatMessage,
        SendSystemMessageToUi,
        SendChatMessageToUi,
        SendHeartbeat,
        SendInputFailTrue,
        SendInputFailFalse,
        SendServiceStatus,
        SendSystemInfo,
        SendProcessorUsage,
        SendProcessPerformanceInfos,
        SendNetworkUsage,
        SendVDKV4AutoLoginAvailable,
        SendVDKV4AutoLoginUnavailable,
        ReceiveStartSystemInfoPolling,
        ReceiveStopSystemInfoPolling,
        ResetMediaConnection,
        ClipboardChanged,
        ForcePaste,
        Autologon,
        FileBrowserPermissionRequest,
        FileBrowserPermissionResponse,
        FatalErrorOccurence,
        EventBlockSendingFailed,
        ProxyAuthenticationRequired,
        ProxyAuthenticationFinished,
        CustomerControllingAction,
        FileSendRequest,
        FileSendCancelled,
        FileDownloadRequested,
        CustomerScreenShareStateChanged,
        ScreenBlankingResult,
    };

    enum class AutologonEvent { CredentialsInjected, StationLocked, UserLoggedOff };

    virtual void stopSession(common::AttendedStopReasonType type) = 0;

    // Chat. The first line goes to the servers, the second one to the windows.
    virtual void sendChatMessage(const std::string& text) = 0;
    virtual void sendSystemMessageToUi(const interprocess::ipcmessages::SystemMessage& message) = 0;
    // For new windows: the chat so far, and the questions that are still open.
    virtual void sendChatHistory() = 0;

    // The customer's answers.
    virtual void remoteControlAnswered(bool isDeclined, bool hasTimedOut) = 0;
    virtual void clipboardChanged(const std::string& text) = 0;

    // Files. What the customer sends or saves while no technician helps waits for one.
    virtual void filesAnswered(bool isAllowed) = 0;
    virtual void requestFileSend(const std::string& path) = 0;
    virtual void cancelFileSend(const std::string& guid) = 0;
    virtual void requestFileDownload(const std::string& guid, const std::string& path,
                                     std::int64_t replacedTime) = 0;
    // Offers a file that the file manager has prepared.
    virtual void sendTransferGuid(const common::FileTransferInfo& info) = 0;

    // About the computer.
    virtual void sendServiceStatus(const ServiceStatus& status) = 0;
    virtual void sendUnattendedInstallStatus(SolvaneProtocol::UnattendedInstallState status) = 0;
    virtual void sendWallpaperResult(bool isSucceeded) = 0;
    virtual void autologon(AutologonEvent event) = 0;
    // Whether the link still carries the last long message.
    virtual bool isLinkBehind() const = 0;
    // Any thread may call these four. Each writes its message on the thread of the caller, since a list can
    // be long.
    virtual void sendSystemInfo(const platform::SystemParameters& parameters) = 0;
    virtual void sendProcessorUsage(double percent) = 0;
    virtual void sendProcessPerformanceInfos(
        const std::vector<platform::ProcessPerformanceInfo>& processes) = 0;
    virtual void sendNetworkUsage(const platform::TrafficInfo& traffic) = 0;
    virtual void sendVDKV4AutoLoginAvailable(const std::wstring& domain, const std::wstring& user) = 0;
    virtual void sendVDKV4AutoLoginUnavailable() = 0;
    virtual void eventBlockSendingFailed(const std::string& error) = 0;
};

const char* toString(ISessionController::State state);
const char* toString(ISessionController::Event event);

} // namespace solvane::service
