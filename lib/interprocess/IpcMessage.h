#pragma once

#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "interprocess/messages/AttendedMessages.h"
#include "interprocess/messages/ComponentTestMessages.h"
#include "interprocess/messages/ProcessMessages.h"
#include "interprocess/messages/RemoteControlMessages.h"
#include "interprocess/messages/UnattendedMessages.h"

namespace interprocess::ipcmessages {

// New messages go to the end.
using AnyMessage = std::variant<
    ProxyPasswordRequest, ProxyPasswordResponse, UnattendedPermissionRequest, UnattendedPermissionResponse,
    RemoteControlPermissionRequest, RemoteControlPermissionResponse, StartRemoteControlRequest,
    StartRemoteControlResponse, StopRemoteControl, InputFailStateRequest, InputFailStateResponse,
    OpenUrlRequest, MediaOffer, MediaAnswer, ProxyInfo, RebootByUser, CustomerCloseRequest,
    ProcessVersionRequest, ProcessVersionResponse, QuitRequest, CtrlAltDelRequest,
    FileBrowserPermissionRequest, FileBrowserPermissionResponse, FileSendRequest, FileTransferFinished,
    ConsoleStateChangedRequest, EnableClipboardSyncRequest, SetTextClipboardRequest, SetTextClipboardResponse,
    ForcePasteRequest, ClipboardChanged, PauseRcRequest, ResumeRcRequest, ResetRcPauseRequest,
    VideoBandwidthEstimateRequest, VideoMaxQuantizationRequest, DisplayChanged, DiagCommand, ScreenLockEvent,
    FatalError, ScreenBlankingCommand, ScreenBlankingResult, ChatMessage, SystemMessage,
    AllPermissionsGranted, CustomerControllingAction, ScreenShare, CustomerJoinSessionRequest,
    CustomerUninstallRequest, SessionStateChanged, AppletDownloadStatus, StoreAutologonCredentials,
    RevokeAutologonCredentials, AutologonCredentialsStored, AutologonCredentialsRevoked, MediaSessionCreating,
    MediaSessionCreated, AttendedConnectionState, ChangeMockUiAnswer, ChangeMockUnattendedUiAnswer,
    SimulateCredentialsStored, SimulateRevokeCredentials, SimulateUserUninstall,
    SimulateSessionJoinWithPinCode, MockConnectionMessage, MockUnattendedConnectionMessage,
    MockDataChannelMessage, CheckPointReached, MockConnectionRequest, MockHttpRequest, MockHttpFileTransfer,
    MockHttpResponse, MockRebootRequest, UnattendedComponentsConnected, AttendedComponentsConnected,
    CtrlAltDelInjected, EndSessionRequest, RCEventApplied, RecordingStarted, UpdateStatusChanged,
    MockLocalStreamStatus, PickedUpReceived, FileTransferItem, FileTransferCancelled, FileTransferDownload,
    ConnectionStateChanged, AwsHealthCheckStarted, QuestionsOnScreen, TechnicianAccess>;

// Everything that one of the client's processes can say to another: a variant like any other, except that
// copying and destroying it is compiled once and not in every file that sends a message.
class IpcMessage : public AnyMessage {
public:
    IpcMessage() noexcept;
    template <typename T>
    IpcMessage(T record) : AnyMessage(std::in_place_type<T>, std::move(record)) {}
    IpcMessage(const IpcMessage&);
    IpcMessage(IpcMessage&&) noexcept;
    IpcMessage& operator=(const IpcMessage&);
    IpcMessage& operator=(IpcMessage&&) noexcept;
    ~IpcMessage();
};

} // namespace interprocess::ipcmessages

namespace persistence {

// {"message":{"finalQuit":true,"uninstallNecessary":false,"$":"QuitRequest"}}
std::string json_serialize(const interprocess::ipcmessages::IpcMessage& message);

// False for a text that is no known message; the destination then keeps its value.
bool json_deserialize(const std::string& json, interprocess::ipcmessages::IpcMessage& message);
// The same, with nothing in the place of false.
std::optional<interprocess::ipcmessages::IpcMessage> json_deserialize(const std::string& json);

} // namespace persistence
