#pragma once

#include "platform/desktop/Screen.h"

namespace platform {

// What whoever plays input says with it, which an event of the X server has no place for. It is told to all
// who watch the root window, as toolkits do, and holds for what is played after it, until it is 0 again.
void sendExtraInfo(const Screen& screen, ULONG_PTR extraInfo);

} // namespace platform
