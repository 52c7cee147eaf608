#pragma once

#include <string>

#include "windef.h"

namespace platform {

// What the caller's user has set for the connections of the computer.
struct ProxySettings {
    DWORD enabled = 0;
    std::string server;
    // Hosts that are reached directly.
    std::string bypass;
    std::string script;
};

ProxySettings readProxySettings();

} // namespace platform
