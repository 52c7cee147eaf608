#pragma once

#include <cstdint>

#include "common/events/Event.h"

namespace common {

// The changes of a Windows session. These numbers are for the event bus only: messages between processes use
// others.
enum class SessionChangeEvent : std::int32_t {
    Locked,
    Unlocked,
    SignedIn,
    SignedOut,
    EndSession,
    ChangeSession,
    PrepareToShutdown,
    ShutdownCancelled,
    None,
};

// "Unknown" for a value outside the list.
const char* toString(SessionChangeEvent event);

namespace events {

struct LogonSessionChangeEvent final : Event<0> {
    // A process hears of its own Windows session, and a service hears of all sessions.
    static constexpr std::uint32_t ownSession = 0xFFFFFFFF;

    explicit LogonSessionChangeEvent(SessionChangeEvent change, std::uint32_t session = ownSession)
        : change(change), session(session) {}

    const SessionChangeEvent change;
    const std::uint32_t session;
};

// The Windows service has received a control code of the client's own.
struct IncomingCustomControlMessage final : Event<1> {
    explicit IncomingCustomControlMessage(std::uint32_t control) : control(control) {}

    const std::uint32_t control;
};

} // namespace events
} // namespace common
