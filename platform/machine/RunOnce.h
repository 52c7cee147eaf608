#pragma once

#include "platform/state/Sessions.h"

namespace platform {

// Starts the programs that are registered to run once, in the session of a user who has just signed in. Each
// entry is removed before its program runs.
void runOnce(const Session& session);

} // namespace platform
