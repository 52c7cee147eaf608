#include "session/ISessionController.h"

#include <iterator>

namespace solvane::service {

const char* toString(ISessionController::State state) {
    static constexpr const char* names[] = {"Init",          "Connecting", "Connected", "PickedUp",
                                            "Disconnecting", "Done",       "Halted"};
    const auto index = static_cast<std::size_t>(state);
    return index < std::size(names) ? names[index] : "Unknown";
}

const char* toString(ISessionController::Event event) {
    static constexpr const char* names[] = {
        "StartSession",
        "StopSession",
        "Connected",
        "Disconnected",
        "HeartbeatTimeout",
        "RemoteControlPermissionRequest",
        "PickedUp",
        "Ended",
        "Hold",
        "ReceiveMediaMessage",
        "SendMediaMessage",
        "ReconnectSession",
        "SendTransferGuid",
        "SendChatHistory",
        "SendChatMessage",
        "SendSystemMessageToUi",
        "SendChatMessageToUi",
        "ReceiveChatMessage",
        "SendHeartbeat",
        "SendInputFailTrue",
        "SendInputFailFalse",
        "SendServiceStatus",
        "SendSystemInfo",
        "SendProcessorUsage",
        "SendProcessPerformanceInfos",
        "SendNetworkUsage",
        "SendVDKV4AutoLoginAvailable",
        "SendVDKV4AutoLoginUnavailable",
        "ReceiveStartSystemInfoPolling",
        "ReceiveStopSystemInfoPolling",
        "ResetMediaConnection",
        "ClipboardChanged",
        "ForcePaste",
        "Autologon",
        "FileBrowserPermissionRequest",
        "FileBrowserPermissionResponse",
        "ResetRcPause",
        "FatalErrorOccurence",
        "EventBlockSendingFailed",
        "ProxyAuthenticationRequired",
        "ProxyAuthenticationFinished",
        "PermissionsGranted",
        "CustomerControllingAction",
        "FileSendRequest",
        "FileSendCancelled",
        "FileDownloadRequested",
        "CustomerScreenShareStateChanged",
        "ScreenBlankingResult",
    };
    const auto index = static_cast<std::size_t>(event);
    return index < std::size(names) ? names[index] : "Unknown";
}

} // namespace solvane::service
