#pragma once

#include <chrono>

#include "network/proxy/NetworkConnectivity.h"
#include "network/proxy/ProxySearch.h"

namespace network {

// Asks Windows whether there is a network.
class NetworkConnectivityWindows final : public NetworkConnectivity {
public:
    void SetUseSystemProxy(bool use) override { _useSystemProxy = use; }

private:
    Proxies GetProxyForURL(const std::string& url) override;
    void RestartConnectivityWindow() override;
    bool CheckConnected() override;

    std::chrono::steady_clock::time_point _lastCheck = std::chrono::steady_clock::now();
    // The result of the last check. Only true is kept for a while without asking again.
    bool _isConnected = true;
    bool _useSystemProxy = true;
    ProxySearch _search;
};

} // namespace network
