#pragma once

#include <cstdint>

namespace solvane::processchecker {

// Where the main process is, as far as the process checker knows.
enum class State : std::int32_t {
    Init,
    ApplicationStarted,
    ApplicationStopped,
    ApplicationStopping,
    // The main process opens a media session, which hangs at times.
    MediaCreating,
    MediaCreated,
};

enum class Event : std::int32_t {
    Init,
    MainApplicationStopped,
    MainApplicationStopping,
    IpcListening,
    MainApplicationStarted,
    MediaCreating,
    MediaCreated,
    SessionChanged,
    IpcConnected,
    IpcDisconnected,
    UpdateStarted,
    UpdateFailed,
};

// Empty for a value outside the list.
const char* toString(State state);
const char* toString(Event event);

} // namespace solvane::processchecker
