#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "network/proxy/Proxy.h"

namespace network {

// Finds the HTTP proxy where the process's environment, the computer or its user have set one, for whoever
// goes to the network. Each time anew: a laptop changes networks.
class ProxySearch {
public:
    ProxySearch();
    ~ProxySearch();
    ProxySearch(const ProxySearch&) = delete;
    ProxySearch& operator=(const ProxySearch&) = delete;

    // For a host that is reached by this scheme; a WebSocket goes the way of web pages. Any thread may ask.
    Proxies find(std::string scheme, const std::string& host);

private:
    common::Logger _logger{"NetworkConnectivity"};
    void* const _session;
};

} // namespace network
