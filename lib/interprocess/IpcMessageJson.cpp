#include "interprocess/IpcMessage.h"

#include "common/ParseJson.h"
#include "text/json/JsonRecord.h"

namespace common {

JSON_RECORD(FileTransferInfo, sender, cancelledBy, path, name, size, progress, guid, transferType, status,
            isAutoDownload, time, problem)

} // namespace common

// The members of every message that has any, in the order in which they are written.
namespace interprocess::ipcmessages {

JSON_RECORD(ProxyPasswordRequest, description, from)
JSON_RECORD(ProxyPasswordResponse, from, username, password, cancelled, description)
JSON_RECORD(UnattendedPermissionRequest, agentName, questionId)
JSON_RECORD(UnattendedPermissionResponse, decline, timeout, questionId)
JSON_RECORD(RemoteControlPermissionRequest, agentName, questionId, isSilenceNo)
JSON_RECORD(RemoteControlPermissionResponse, decline, timeout, questionId)
JSON_RECORD(StartRemoteControlRequest, permissionsGranted)
JSON_RECORD(StartRemoteControlResponse, res)
JSON_RECORD(InputFailStateResponse, fail)
JSON_RECORD(OpenUrlRequest, browser, url)
JSON_RECORD(MediaOffer, message)
JSON_RECORD(MediaAnswer, message)
JSON_RECORD(ProxyInfo, address, port, user, password)
JSON_RECORD(CustomerCloseRequest, logoff)
JSON_RECORD(ProcessVersionResponse, version)
JSON_RECORD(QuitRequest, finalQuit, uninstallNecessary)
JSON_RECORD(FileBrowserPermissionRequest, agentName, questionId)
JSON_RECORD(FileBrowserPermissionResponse, decline, timeout, questionId)
JSON_RECORD(FileSendRequest, path)
JSON_RECORD(FileTransferFinished, filePath, fileGuid)
JSON_RECORD(ConsoleStateChangedRequest, state)
JSON_RECORD(EnableClipboardSyncRequest, enable)
JSON_RECORD(SetTextClipboardRequest, text, forcePaste)
JSON_RECORD(SetTextClipboardResponse, forcePaste)
JSON_RECORD(ClipboardChanged, text, copiedAfter)
JSON_RECORD(VideoBandwidthEstimateRequest, minKbps, maxKbps)
JSON_RECORD(VideoMaxQuantizationRequest, maxQp)
JSON_RECORD(MonitorRect, _left, _top, _right, _bottom)
JSON_RECORD(DisplayChanged, state, monitorIDs, monitorRects, allMonitorId)
JSON_RECORD(SetLogLevel, level)
JSON_RECORD(SetJingleLogLevel, level)
JSON_RECORD(DiagCommand, command)
JSON_RECORD(ScreenLockEvent, lockEvent)
JSON_RECORD(FatalError, type, component, requiredAction, message)
JSON_RECORD(ScreenBlankingCommand, command)
JSON_RECORD(ScreenBlankingResult, blanked)
JSON_RECORD(ChatMessage, time, messageId, sender, message, ownMessage, history)
JSON_RECORD(SystemMessage, time, messageId, type, message, args)
JSON_RECORD(CustomerControllingAction, inProgress)
JSON_RECORD(ScreenShare, state)
JSON_RECORD(CustomerJoinSessionRequest, pinCode)
JSON_RECORD(SessionStateChanged, sessionIsRunning)
JSON_RECORD(AppletDownloadStatus, status)
JSON_RECORD(StoreAutologonCredentials, username, password)
JSON_RECORD(AttendedConnectionState, connectionState)
JSON_RECORD(ChangeMockUiAnswer, component, answer)
JSON_RECORD(ChangeMockUnattendedUiAnswer, component, answer)
JSON_RECORD(SimulateCredentialsStored, username, password)
JSON_RECORD(SimulateSessionJoinWithPinCode, pinCode)
JSON_RECORD(MockConnectionMessage, message)
JSON_RECORD(MockUnattendedConnectionMessage, message)
JSON_RECORD(MockDataChannelMessage, message)
JSON_RECORD(CheckPointReached, checkPoint)
JSON_RECORD(MockConnectionRequest, appType, url)
JSON_RECORD(MockHttpRequest, id, url, op, headers, body, contentType)
JSON_RECORD(MockHttpFileTransfer, url, filePath)
JSON_RECORD(MockHttpResponse, id, response, responseHeaders)
JSON_RECORD(RCEventApplied, unicodeChar, transportKeyCode, pressDown)
JSON_RECORD(UpdateStatusChanged, status)
JSON_RECORD(MockLocalStreamStatus, status)
JSON_RECORD(FileTransferItem, info, history)
JSON_RECORD(FileTransferCancelled, fileGuid)
JSON_RECORD(FileTransferDownload, fileGuid, path, replacedTime)
JSON_RECORD(ConnectionStateChanged, state)
JSON_RECORD(QuestionsOnScreen, areOpen)
JSON_RECORD(TechnicianAccess, isThere, seesScreen, isRefused, technician)

} // namespace interprocess::ipcmessages

namespace persistence {

using interprocess::ipcmessages::IpcMessage;

std::string json_serialize(const IpcMessage& message) {
    return serializeUnder("message", message);
}

bool json_deserialize(const std::string& json, IpcMessage& message) {
    rapidjson::Document document;
    if (!parseJson(json, document) || !document.IsObject()) return false;
    const auto member = document.FindMember("message");
    return member != document.MemberEnd() && fromJsonValue(member->value, message);
}

std::optional<IpcMessage> json_deserialize(const std::string& json) {
    std::optional<IpcMessage> message(std::in_place);
    if (!json_deserialize(json, *message)) message.reset();
    return message;
}

} // namespace persistence
