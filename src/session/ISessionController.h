#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "common/FileTransferInfo.h"
#include "common/SystemMessage.h"
#include "common/events/Observable.h"
#include "interprocess/messages/RemoteControlMessages.h"
#include "session/AttendedStopReason.h"
#include "session/ISessionControllerClient.h"
#include "system/SystemParameters.h"

// The protocol's own, without all of it.
namespace SolvaneProtocol {
enum class CredentialsReason : std::int32_t;
enum class UnattendedInstallState : std::int32_t;
namespace Session::SessionEvents {
enum class MessageSource : std::int16_t;
}
} // namespace SolvaneProtocol

namespace solvane::service {

using SolvaneProtocol::CredentialsReason;
using SolvaneProtocol::Session::SessionEvents::MessageSource;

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

// The one session that the process keeps with the service. Whoever takes part in it observes it and calls
// these; what they lead to comes later, as a task, and only in a state that has a place for it.
class ISessionController : public common::Observable<ISessionControllerClient> {
public:
    enum class State {
        Init,
        // The link is being opened, for the first time or again.
        Connecting,
        // The service knows that we are here. Nobody has picked the session up, or it is on hold.
        Connected,
        // A technician works on it.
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
        ReconnectSession,
        SendTransferGuid,
        SendChatHistory,
        SendChatMessage,
        SendSystemMessageToUi,
        SendChatMessageToUi,
        ReceiveChatMessage,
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

    virtual void startSession() = 0;
    virtual void stopSession(common::AttendedStopReasonType type) = 0;
    // Returns when the last message is out, for a process that may be ended at any moment. Other tasks run
    // meanwhile.
    virtual void stopSessionNow(common::AttendedStopReasonType type) = 0;
    virtual void reconnectSession() = 0;

    // Chat. Times are in milliseconds since 1970.
    virtual void sendChatMessage(const std::string& text) = 0;
    virtual void sendSystemMessageToUi(common::SystemMessageType type, common::SystemMessage message,
                                       const std::string& messageId, std::int64_t time,
                                       const std::vector<std::string>& arguments) = 0;
    virtual void sendChatMessageToUi(const std::string& text, const std::string& messageId, std::int64_t time,
                                     MessageSource source, const std::string& sender, bool history) = 0;
    // For a user interface that has just come: the chat so far, and what it is still to ask the customer.
    virtual void sendChatHistory() = 0;

    // The customer's answers.
    // Whether mouse and keys rest for a question. The technician is told, also when they know.
    virtual void tellQuestion(bool isOpen) = 0;
    virtual void remoteControlAnswered(bool isDeclined, bool hasTimedOut) = 0;
    virtual void clipboardChanged(const std::string& text) = 0;
    virtual void forcePaste() = 0;

    // Files. What the customer chooses or takes while nobody helps waits for the technician.
    virtual void requestFileBrowserPermission() = 0;
    virtual void filesAnswered(bool isAllowed) = 0;
    virtual void requestFileSend(const std::string& path) = 0;
    virtual void cancelFileSend(const std::string& guid) = 0;
    virtual void requestFileDownload(const std::string& guid, const std::string& path,
                                     std::int64_t replacedTime) = 0;
    // Offers a file that the file manager has prepared.
    virtual void sendTransferGuid(const common::FileTransferInfo& info) = 0;

    // From the remote control.
    virtual void sendMediaMessage(const std::string& signal) = 0;
    virtual void resetMediaConnection() = 0;
    virtual void sendInputFail(bool isFailing) = 0;
    virtual void customerControllingAction(bool isInProgress) = 0;
    virtual void sendScreenBlankingResult(bool isBlanked) = 0;
    virtual void reportFatalError(const interprocess::ipcmessages::FatalError& error) = 0;

    // About the computer.
    virtual void sendServiceStatus(const ServiceStatus& status) = 0;
    virtual void sendUnattendedInstallStatus(SolvaneProtocol::UnattendedInstallState status) = 0;
    virtual void sendWallpaperResult(bool isSucceeded) = 0;
    virtual void autologon(AutologonEvent event) = 0;
    // Whether the link still carries the last long message.
    virtual bool isLinkBehind() const = 0;
    // These four may be called on any thread, so that a long list is written on the caller's.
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
