#pragma once

#include <cstdint>

namespace common {

// Why the unattended agent stops.
enum class UnattendedStopReasonType : std::int32_t {
    None,
    InitFailed,
    UpdateRequest,
    UninstallRequest,
    CustomerCancelledProxyAuthentication,
    ForcedSessionTakeover,
    SessionChange,
    SignedOut,
    SystemShutdown,
    ProcessCheckerInitiatedStop,
    FatalErrorOccurred,
};

// "Unknown" for a value outside the list.
const char* toString(UnattendedStopReasonType type);

// A reason and what follows from it.
struct UnattendedStopReason {
    UnattendedStopReason(UnattendedStopReasonType type = UnattendedStopReasonType::None);

    UnattendedStopReasonType type;
    // The client is removed from the computer.
    bool uninstall = false;
    // The files of the work folder are removed.
    bool cleanup = false;
    // The process checker is not to start the agent again.
    bool finalQuit = false;
    bool notifyProcessChecker = false;
};

} // namespace common
