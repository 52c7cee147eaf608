#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "system/MonitorData.h"

// Between a session and its remote control: the screen, the input and the media session that carries them.
namespace interprocess::ipcmessages {

struct StartRemoteControlRequest {
    bool permissionsGranted = false;
};
struct StartRemoteControlResponse {
    enum class Result : std::int32_t { Success, PermissionMissing };
    Result res = Result::Success;
};
struct StopRemoteControl {};

struct PauseRcRequest {};
struct ResumeRcRequest {};
struct ResetRcPauseRequest {};

// Does injecting input fail?
struct InputFailStateRequest {};
struct InputFailStateResponse {
    bool fail = false;
};

// By these, the technician's browser and the media program find each other. They are passed on unchanged.
struct MediaOffer {
    std::string message;
};
struct MediaAnswer {
    std::string message;
};
// The process checker watches how long the creation takes.
struct MediaSessionCreating {};
struct MediaSessionCreated {};

// The proxy that the media session must use.
struct ProxyInfo {
    std::string address;
    std::uint16_t port = 0;
    std::string user;
    std::string password;
};

struct VideoBandwidthEstimateRequest {
    std::int32_t minKbps = 0;
    std::int32_t maxKbps = 0;
};
struct VideoMaxQuantizationRequest {
    std::int32_t maxQp = 0;
};

struct ConsoleStateChangedRequest {
    enum class State : std::int32_t { Unknown, OnHold, PickedUp };
    State state = State::Unknown;
};

// The technician has pressed Ctrl+Alt+Del, which only a Windows service can play.
struct CtrlAltDelRequest {};
struct ForcePasteRequest {};

// The customer's own mouse or keyboard is in use.
struct CustomerControllingAction {
    bool inProgress = false;
};

enum class ScreenShareState : std::int32_t {
    None,
    TechnicianStarted,
    TechnicianEnded,
    CustomerStarted,
    CustomerEnded,
    CustomerPaused,
    CustomerResumed,
};
struct ScreenShare {
    ScreenShareState state = ScreenShareState::None;
};

struct MonitorRect {
    std::int32_t _left = 0;
    std::int32_t _top = 0;
    std::int32_t _right = 0;
    std::int32_t _bottom = 0;
};
// The monitors that the technician sees now. None when there is no picture.
struct DisplayChanged {
    ScreenShareState state = ScreenShareState::CustomerStarted;
    std::vector<std::uint32_t> monitorIDs;
    // One for each id.
    std::vector<MonitorRect> monitorRects;
    // The id that stands for all monitors together.
    std::uint32_t allMonitorId = 0xFFFFFFFF;

    // Empty when the two lists do not match.
    std::vector<helper::MonitorData> GetMonitorList() const;
};

struct ScreenBlankingCommand {
    enum class Command : std::int32_t { Start, Stop };
    Command command = Command::Start;
};
struct ScreenBlankingResult {
    bool blanked = true;
};

struct FatalError {
    enum class Type : std::int32_t {
        MediaSessionFailure,
        InitFailed,
        EventBlockSenderFailure,
        DataChannelInitFailed,
        DataChannelConnectionLost,
        Unknown,
    };
    enum class Component : std::int32_t { RemoteControl, Unknown };
    enum class RequiredAction : std::int32_t { Nothing, Restart, Unknown };

    Type type = Type::Unknown;
    Component component = Component::Unknown;
    RequiredAction requiredAction = RequiredAction::Unknown;
    std::string message;
};

// The names for the log; "Unknown" for a value outside the list.
const char* toString(StartRemoteControlResponse::Result result);
const char* toString(ScreenShareState state);
const char* toString(FatalError::Type type);
const char* toString(FatalError::Component component);
const char* toString(FatalError::RequiredAction action);

} // namespace interprocess::ipcmessages
