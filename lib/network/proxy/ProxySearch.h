#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "network/proxy/ProxyPasswords.h"

namespace network {

// Finds the HTTP proxy where the process's environment, the computer or its user have set one, for whoever
// goes to the network. Each time anew: a laptop changes networks.
class ProxySearch {
public:
    ProxySearch();
    ~ProxySearch();
    ProxySearch(const ProxySearch&) = delete;
    ProxySearch& operator=(const ProxySearch&) = delete;

    // For a host that is reached by this scheme; a WebSocket goes the way of web pages. Without a host in the
    // answer, none is needed. A login that stands beside the proxy goes to the other passwords.
    ProxyAddress find(std::string scheme, const std::string& host, ProxyPasswords& passwords);

private:
    // Also tells whose settings it is from, unless they are the computer's.
    std::string askSystem(const std::string& scheme, const std::string& host, std::string& user);

    common::Logger _logger{"NetworkConnectivity"};
    void* const _session;
};

} // namespace network
