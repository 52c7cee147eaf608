#pragma once

#include "platform/desktop/Screen.h"

namespace platform {

// Sends the extra information of injected input, for which X server events have no room. All programs that
// watch the root window get it. It applies to all later input until it is 0 again.
void sendExtraInfo(const Screen& screen, ULONG_PTR extraInfo);

} // namespace platform
