#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "network/proxy/Proxy.h"

namespace network {

// Finds the HTTP proxies that are set in the environment, for the computer or for the user. Searches anew
// each time: a laptop changes networks.
class ProxySearch {
public:
    ProxySearch();
    ~ProxySearch();
    ProxySearch(const ProxySearch&) = delete;
    ProxySearch& operator=(const ProxySearch&) = delete;

    // Finds the proxies for a host and scheme. A WebSocket uses those of web pages. Can be called from any
    // thread.
    Proxies find(std::string scheme, const std::string& host);

private:
    common::Logger _logger{"NetworkConnectivity"};
    void* const _session;
};

} // namespace network
