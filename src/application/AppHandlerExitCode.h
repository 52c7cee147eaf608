#pragma once

#include <cstdint>

namespace common {

// What a launcher learns from a main process that registered the client instead of running a session.
enum class AppHandlerExitCode : std::int32_t {
    Success,
    UACDeclined,
    ElevationDeclined,
    RestartWithPrivileges,
    ProcessIsAlreadyRunning,
    DaemonIsInactive,
    UnknownErrorOccurred,
};

// Empty for a value outside the list.
const char* toString(AppHandlerExitCode code);

} // namespace common
