#pragma once

#include <cstdint>

namespace common {

// Parameters and telemetry hold these numbers.
enum class AttendedStopReasonType : std::int32_t {
    None,
    Normal,
    InitFailed,
    RcFailed,
    CustomerReboot,
    AgentRebootRequest,
    CustomerClose,
    TechnicianClose,
    RestartAsService,
    TestSessionRestart,
    ForcedSessionTakeover,
    SessionChange,
    SignOut,
    ProcessCheckerInitiatedStop,
};

// "Unknown" for a value outside the list.
const char* toString(AttendedStopReasonType type);

// Why an attended session ends, and with that, what becomes of the client.
struct AttendedStopReason {
    explicit AttendedStopReason(AttendedStopReasonType type);

    AttendedStopReasonType type;

    // The process checker removes itself from the Windows services.
    bool uninstallNecessary = false;
    // The client's folder is deleted.
    bool cleanupNecessary = false;
    // The process checker starts nothing again.
    bool finalQuit = false;
    bool notifyProcessChecker = true;
    bool sendCrashCount = false;
};

} // namespace common
