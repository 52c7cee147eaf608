#pragma once

#include <chrono>

#include "network/proxy/NetworkConnectivity.h"
#include "network/proxy/ProxySearch.h"

namespace network {

// Asks Windows.
class NetworkConnectivityWindows final : public NetworkConnectivity {
public:
    void SetUseSystemProxy(bool use) override { _useSystemProxy = use; }

private:
    Proxies GetProxyForURL(const std::string& url) override;
    void RestartConnectivityWindow() override;
    bool CheckConnected() override;

    std::chrono::steady_clock::time_point _lastCheck = std::chrono::steady_clock::now();
    // As of the last check. Only a network that is there is taken for granted for a while.
    bool _isConnected = true;
    bool _useSystemProxy = true;
    ProxySearch _search;
};

} // namespace network
