#pragma once

#include <cstdint>

namespace common {

template <typename Type>
struct BaseStopReason {
    explicit BaseStopReason(Type type) : type(type) {}
    virtual ~BaseStopReason() = default;

    Type type;
};

// The numbers travel in parameters and telemetry.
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
struct AttendedStopReason final : BaseStopReason<AttendedStopReasonType> {
    explicit AttendedStopReason(AttendedStopReasonType type);

    // The process checker removes the client's service.
    bool uninstallNecessary = false;
    // The work folder goes.
    bool cleanupNecessary = false;
    // The process checker starts nothing again.
    bool finalQuit = false;
    bool notifyProcessChecker = true;
    bool sendCrashCount = false;
};

} // namespace common
