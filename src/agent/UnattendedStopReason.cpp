#include "agent/UnattendedStopReason.h"

#include <iterator>

namespace common {
namespace {

struct Row {
    const char* name;
    bool uninstall;
    bool cleanup;
    bool finalQuit;
    bool notifyProcessChecker;
};

// In the order of the enumeration.
constexpr Row rows[] = {
    {"None", false, false, false, true},
    {"InitFailed", false, false, false, true},
    {"UpdateRequest", false, false, false, true},
    {"UninstallRequest", true, true, true, true},
    {"CustomerCancelledProxyAuthentication", false, false, false, true},
    {"ForcedSessionTakeover", false, false, false, true},
    {"SessionChange", false, false, false, false},
    {"SignedOut", false, false, false, true},
    {"SystemShutdown", false, false, true, true},
    {"ProcessCheckerInitiatedStop", false, false, false, false},
    {"FatalErrorOccurred", false, false, true, true},
};

const Row* find(UnattendedStopReasonType type) {
    const auto index = static_cast<std::size_t>(type);
    return index < std::size(rows) ? &rows[index] : nullptr;
}

} // namespace

const char* toString(UnattendedStopReasonType type) {
    const auto* const row = find(type);
    return row ? row->name : "Unknown";
}

UnattendedStopReason::UnattendedStopReason(UnattendedStopReasonType type) : type(type) {
    if (const auto* const row = find(type)) {
        uninstall = row->uninstall;
        cleanup = row->cleanup;
        finalQuit = row->finalQuit;
        notifyProcessChecker = row->notifyProcessChecker;
    }
}

} // namespace common
