#pragma once

#include "winuser.h"

namespace platform {

// Sends WM_DISPLAYCHANGE to this window of the process when the display changes. Does nothing without a
// screen.
void watchDisplay(HWND window);
void unwatchDisplay(HWND window);

} // namespace platform
