#pragma once

#include <cstdint>

namespace common {

// The lines that the system itself writes into the chat. The user interface has a translated text for each.
enum class SystemMessage : std::int32_t {
    SessionDisconnected = 1,
    SessionReconnecting,
    RemoteControlConnected,
    RemoteViewConnected,
    SessionRecording,
    SessionRecordingStopped,
    ScreenSharingPaused,
    ScreenSharingResumed,
    SessionTransferred,
    // The screen is shared again, and so are mouse and keys.
    ControlResumed,
    // What is in the way to the servers.
    NoNetwork,
    ProxySilent,
    ProxyPasswordNeeded,
    SignInPageFound,
    ProxyForbids,
    ClockWrong,
    CertificateWrong,
    ServersSilent,
    // The same, for good.
    SupportKeyUnknown,
    SessionEnded,
};

constexpr bool isHindrance(SystemMessage message) {
    return message >= SystemMessage::NoNetwork;
}

constexpr bool isForGood(SystemMessage message) {
    return message >= SystemMessage::SupportKeyUnknown;
}

// Said while it is so, and no part of what has happened.
constexpr bool isAboutLink(SystemMessage message) {
    return message == SystemMessage::SessionDisconnected || message == SystemMessage::SessionReconnecting ||
           isHindrance(message);
}

// Says what the one who sits there lets the technician do.
constexpr bool isAboutAccess(SystemMessage message) {
    return message == SystemMessage::RemoteControlConnected ||
           message == SystemMessage::RemoteViewConnected || message == SystemMessage::ScreenSharingPaused ||
           message == SystemMessage::ScreenSharingResumed || message == SystemMessage::ControlResumed;
}

// Picks the icon of such a line.
enum class SystemMessageType : std::int32_t { Alert, Success, Fail, Question };

} // namespace common
