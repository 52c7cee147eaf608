#pragma once

#include "winuser.h"

namespace platform {

// Sends one of this process's windows WM_DISPLAYCHANGE, if there is a screen.
void watchDisplay(HWND window);
void unwatchDisplay(HWND window);

} // namespace platform
