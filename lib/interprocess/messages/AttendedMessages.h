#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "common/FileTransferInfo.h"
#include "common/SystemMessage.h"
#include "text/json/Sensitive.h"

// Between a session and the customer in front of the screen: the service asks and tells, its user interface
// answers.
namespace interprocess::ipcmessages {

// The way to the service's servers leads through a proxy that asks who we are.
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
    // Of the question: the password is for that proxy alone.
    std::string description{};
};

// A question's id comes back in its answer: a yes to another question grants nothing.
using QuestionId = std::optional<std::string>;

// May the technician install the unattended access?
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

// Whether the customer has any question in front of them. The windows say so when they meet a service, and
// whenever it changes.
struct QuestionsOnScreen {
    bool areOpen = false;
};

// What the customer can stop now, as the gate has it. All that the windows show of it is made from this
// alone.
struct TechnicianAccess {
    // Somebody may do something here, or the customer has said no.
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
    // By GetTickCount64, which all processes share. Just now, where nothing is said.
    std::optional<std::int64_t> copiedAfter = {};
};

struct ChatMessage {
    // In milliseconds since 1970.
    std::int64_t time = 0;
    std::string messageId;
    std::string sender;
    Sensitive<std::string> message;
    // Written on this side.
    bool ownMessage = false;
    bool history = false;
};

// A line of the system in the chat. The user interface shows a message id once.
struct SystemMessage {
    std::int64_t time = 0;
    std::string messageId;
    common::SystemMessageType type{};
    common::SystemMessage message{};
    std::vector<std::string> args;
};

// The link to the service's servers.
struct AttendedConnectionState {
    enum class State : std::int32_t { Connected = 0, Reconnecting = 2 };
    State connectionState = State::Connected;
};

struct FileSendRequest {
    std::string path;
};
// Shows a transfer in the chat, or what has become of it.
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
    // When the file there that it may replace was last changed, in milliseconds since 1970.
    std::int64_t replacedTime = 0;
};
// Nobody sends it at present.
struct FileTransferFinished {
    std::string filePath;
    std::string fileGuid;
};

} // namespace interprocess::ipcmessages
