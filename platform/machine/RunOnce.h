#pragma once

#include "platform/state/Sessions.h"

namespace platform {

// Starts the programs that are registered to run once, for the machine or for its user, in the session of a
// user who has just signed in. An entry is removed before its program runs.
void runOnce(const Session& session);

} // namespace platform
