#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "common/FileTransferInfo.h"
#include "common/SystemMessage.h"
#include "text/json/Sensitive.h"

// Between the main process and the customer's windows.
namespace interprocess::ipcmessages {

// A proxy on the way to the servers asks for a password.
struct ProxyPasswordRequest {
    std::string description;
    // The component that asks; it comes back in the answer.
    std::string from;
};
struct ProxyPasswordResponse {
    std::string from;
    // Both empty when the user has cancelled.
    std::wstring username;
    std::wstring password;
    bool cancelled = false;
    // The same as in the question. The password is for this proxy alone.
    std::string description{};
};

// An answer has the id of its question, so that a yes to an older question grants nothing.
using QuestionId = std::optional<std::string>;

// May the technician install an agent?
struct UnattendedPermissionRequest {
    std::string agentName;
    QuestionId questionId;
};
struct UnattendedPermissionResponse {
    bool decline = false;
    // Nobody answered in time.
    bool timeout = false;
    QuestionId questionId;
};

struct RemoteControlPermissionRequest {
    std::string agentName;
    QuestionId questionId;
    // The customer has said no before in this session.
    bool isSilenceNo = false;
};
struct RemoteControlPermissionResponse {
    bool decline = false;
    bool timeout = false;
    QuestionId questionId;
};

struct FileBrowserPermissionRequest {
    std::string agentName;
    QuestionId questionId;
};
struct FileBrowserPermissionResponse {
    bool decline = false;
    bool timeout = false;
    QuestionId questionId;
};

// Whether the windows show a question. They say so when they get their link to the main process, and after
// each change.
struct QuestionsOnScreen {
    bool areOpen = false;
};

// What the technician may do now. All that the windows show about it comes from this message.
struct TechnicianAccess {
    // The technician may do something, or the customer has said no.
    bool isThere = false;
    bool seesScreen = false;
    // By "Not now" or "Pause Sharing". "Resume Sharing" ends both.
    bool isRefused = false;
    std::string technician{};
};

struct AllPermissionsGranted {};

struct OpenUrlRequest {
    // Carried, but not used: the page opens in the customer's own browser.
    std::string browser;
    std::string url;
};

struct RebootByUser {};
struct CustomerCloseRequest {
    bool logoff = false;
};

struct EnableClipboardSyncRequest {
    bool enable = false;
};
// From the technician's clipboard to the customer's.
struct SetTextClipboardRequest {
    std::string text;
    bool forcePaste = false;
};
struct SetTextClipboardResponse {
    bool forcePaste = false;
};
struct ClipboardChanged {
    std::string text;
    // By GetTickCount64, which all processes share. Without it: just now.
    std::optional<std::int64_t> copiedAfter = {};
};

struct ChatMessage {
    // In milliseconds since 1970.
    std::int64_t time = 0;
    std::string messageId;
    std::string sender;
    Sensitive<std::string> message;
    // Written by the customer.
    bool ownMessage = false;
    bool history = false;
};

// A line that the client writes into the chat. The windows show each message id once.
struct SystemMessage {
    std::int64_t time = 0;
    std::string messageId;
    common::SystemMessageType type{};
    common::SystemMessage message{};
    std::vector<std::string> args;
};

// Whether the main process has its link to the servers.
struct AttendedConnectionState {
    enum class State : std::int32_t { Connected = 0, Reconnecting = 2 };
    State connectionState = State::Connected;
};

struct FileSendRequest {
    std::string path;
};
// A file in the chat: a new one, or what has become of it.
struct FileTransferItem {
    common::FileTransferInfo info;
    bool history = false;
};
struct FileTransferCancelled {
    std::string fileGuid;
};
// The customer accepts a file, and says where to put it.
struct FileTransferDownload {
    std::string fileGuid;
    std::string path;
    // When the file that may be replaced there was last changed, in milliseconds since 1970.
    std::int64_t replacedTime = 0;
};
// No process sends it at present.
struct FileTransferFinished {
    std::string filePath;
    std::string fileGuid;
};

} // namespace interprocess::ipcmessages
