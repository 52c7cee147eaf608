#pragma once

#include <string>

#include "windef.h"

namespace platform {

// The proxy settings of the calling user.
struct ProxySettings {
    DWORD enabled = 0;
    std::string server;
    // Hosts that need no proxy.
    std::string bypass;
    std::string script;
};

ProxySettings readProxySettings();

} // namespace platform
