#pragma once

#include <cstdint>

#include "common/events/Event.h"

namespace common {

// What happens to the Windows logon session. These are the event bus's numbers; the messages between
// processes count differently and have a type of their own.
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
    // A process hears of the session that it runs in, and a Windows service of all.
    static constexpr std::uint32_t ownSession = 0xFFFFFFFF;

    explicit LogonSessionChangeEvent(SessionChangeEvent change, std::uint32_t session = ownSession)
        : change(change), session(session) {}

    const SessionChangeEvent change;
    const std::uint32_t session;
};

// A control code of ours that the Windows service received, less 128.
struct IncomingCustomControlMessage final : Event<1> {
    explicit IncomingCustomControlMessage(std::int32_t index) : index(index) {}

    const std::int32_t index;
};

} // namespace events
} // namespace common
