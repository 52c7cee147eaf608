#pragma once

#include <cstdint>

namespace common {

// The lines that the client itself writes into the chat. The processes send each other these numbers.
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
    // The customer shares the screen again, and with it mouse and keys.
    ControlResumed,
    NoNetwork,
    ProxySilent,
    ProxyPasswordNeeded,
    SignInPageFound,
    ProxyForbids,
    ClockWrong,
    CertificateWrong,
    ServersSilent,
    SupportKeyUnknown,
    SessionEnded,
};

// What a line is about decides how the chat shows it:
//
// | Topic     | The line                                                                          |
// |-----------|-----------------------------------------------------------------------------------|
// | Event     | tells what has happened, and stays in the chat                                    |
// | Access    | tells what the customer lets the technician do, and stays in the chat             |
// | Hindrance | tells why the servers are not reached, and stands below the chat until they are   |
// | End       | stands below the chat for good, and the customer can write no more                |
enum class SystemMessageTopic { Event, Access, Hindrance, End };

constexpr SystemMessageTopic topicOf(SystemMessage message) {
    // Without a default, the compiler asks for the topic of each new line.
    switch (message) {
        case SystemMessage::SessionDisconnected:
        case SystemMessage::SessionReconnecting:
        case SystemMessage::SessionRecording:
        case SystemMessage::SessionRecordingStopped:
        case SystemMessage::SessionTransferred:
            return SystemMessageTopic::Event;
        case SystemMessage::RemoteControlConnected:
        case SystemMessage::RemoteViewConnected:
        case SystemMessage::ScreenSharingPaused:
        case SystemMessage::ScreenSharingResumed:
        case SystemMessage::ControlResumed:
            return SystemMessageTopic::Access;
        case SystemMessage::NoNetwork:
        case SystemMessage::ProxySilent:
        case SystemMessage::ProxyPasswordNeeded:
        case SystemMessage::SignInPageFound:
        case SystemMessage::ProxyForbids:
        case SystemMessage::ClockWrong:
        case SystemMessage::CertificateWrong:
        case SystemMessage::ServersSilent:
            return SystemMessageTopic::Hindrance;
        case SystemMessage::SupportKeyUnknown:
        case SystemMessage::SessionEnded:
            return SystemMessageTopic::End;
    }
    return SystemMessageTopic::Event;
}

// Picks the icon of such a line.
enum class SystemMessageType : std::int32_t { Alert, Success, Fail, Question };

} // namespace common
