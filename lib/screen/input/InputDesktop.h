#pragma once

#include <chrono>

#include "wingdi.h"

// Whether this process's user has the customer's screen: neither is it locked, nor another one's. Only the
// system may open the logon screen's.
bool isDesktopThere();

// Keeps a thread on the desktop that has the customer's screen: their own, or that of the logon screen.
class QDMInputDesktop {
public:
    ~QDMInputDesktop();

    // False when this process may not go there.
    bool attach();

private:
    HDESK _desktop = nullptr;
    std::chrono::steady_clock::time_point _next;
};
