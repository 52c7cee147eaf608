#include "session/ISessionController.h"

#include "text/NameOf.h"

namespace solvane::service {

const char* toString(ISessionController::State state) {
    static constexpr const char* names[] = {"Init",          "Connecting", "Connected", "PickedUp",
                                            "Disconnecting", "Done",       "Halted"};
    return text::nameOf(state, names);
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
        "SendTransferGuid",
        "SendChatHistory",
        "SendChatMessage",
        "SendSystemMessageToUi",
        "SendChatMessageToUi",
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
        "FatalErrorOccurence",
        "EventBlockSendingFailed",
        "ProxyAuthenticationRequired",
        "ProxyAuthenticationFinished",
        "CustomerControllingAction",
        "FileSendRequest",
        "FileSendCancelled",
        "FileDownloadRequested",
        "CustomerScreenShareStateChanged",
        "ScreenBlankingResult",
    };
    return text::nameOf(event, names);
}

} // namespace solvane::service
