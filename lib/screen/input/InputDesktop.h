#pragma once

#include <chrono>

#include "wingdi.h"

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
