#pragma once

#include <chrono>

#include "wingdi.h"

// Whether the screen shows the desktop of this process's user. False while it is locked or another user is
// signed in. Only processes of the system can open the logon screen.
bool isDesktopThere();

// Keeps a thread on the visible desktop: the customer's own, or the logon screen.
class QDMInputDesktop {
public:
    ~QDMInputDesktop();

    // Returns false when this process may not open the desktop.
    bool attach();

private:
    HDESK _desktop = nullptr;
    std::chrono::steady_clock::time_point _next;
};
