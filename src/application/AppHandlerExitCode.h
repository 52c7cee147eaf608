#pragma once

#include <cstdint>

#include "text/NameOf.h"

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
inline const char* toString(AppHandlerExitCode code) {
    constexpr const char* names[] = {"Success",
                                     "UACDeclined",
                                     "ElevationDeclined",
                                     "RestartWithPrivileges",
                                     "ProcessIsAlreadyRunning",
                                     "DaemonIsInactive",
                                     "UnknownErrorOccurred"};
    return text::nameOf(code, names, "");
}

} // namespace common
