#include "session/AttendedStopReason.h"

#include <iterator>

namespace common {
namespace {

constexpr bool yes = true, no = false;

struct Row {
    const char* name;
    bool uninstall, cleanup, final, notify, crashes;
};
// By the reason's number.
constexpr Row rows[] = {
    {"None", no, no, no, yes, no},
    {"Normal", no, no, no, yes, no},
    {"InitFailed", yes, yes, no, yes, no},
    {"RcFailed", no, no, no, yes, no},
    {"CustomerReboot", no, no, yes, yes, no},
    {"AgentRebootRequest", no, no, yes, yes, no},
    {"CustomerClose", yes, yes, yes, yes, yes},
    {"TechnicianClose", yes, yes, yes, yes, yes},
    {"RestartAsService", yes, no, yes, yes, no},
    {"TestSessionRestart", no, no, no, yes, no},
    {"ForcedSessionTakeover", yes, no, no, yes, yes},
    {"SessionChange", no, no, no, no, no},
    {"SignOut", no, no, no, yes, no},
    {"ProcessCheckerInitiatedStop", no, no, no, no, yes},
};
constexpr Row unknown{"Unknown", no, no, no, yes, no};

const Row& rowOf(AttendedStopReasonType type) {
    const auto index = static_cast<std::size_t>(type);
    return index < std::size(rows) ? rows[index] : unknown;
}

} // namespace

const char* toString(AttendedStopReasonType type) {
    return rowOf(type).name;
}

AttendedStopReason::AttendedStopReason(AttendedStopReasonType type) : type(type) {
    const auto& row = rowOf(type);
    uninstallNecessary = row.uninstall;
    cleanupNecessary = row.cleanup;
    finalQuit = row.final;
    notifyProcessChecker = row.notify;
    sendCrashCount = row.crashes;
}

} // namespace common
