#pragma once

#include <chrono>

#include "network/proxy/NetworkConnectivity.h"

namespace network {

// Asks Windows. The user's settings are read for each search, since a laptop changes networks.
class NetworkConnectivityWindows final : public NetworkConnectivity {
public:
    NetworkConnectivityWindows();
    ~NetworkConnectivityWindows() override;

    void SetUseSystemProxy(bool use) override { _useSystemProxy = use; }

private:
    URL GetProxyForURL(const std::string& url) override;
    void RestartConnectivityWindow() override;
    bool CheckConnected() override;

    std::chrono::steady_clock::time_point _lastCheck = std::chrono::steady_clock::now();
    // As of the last check. Only a network that is there is taken for granted for a while.
    bool _isConnected = true;
    bool _useSystemProxy = true;
    void* const _session;
};

// The entry for a scheme in a list such as "http=one:80;https=two:443", or one for all; nothing when there is
// none.
URL SelectProxyFromList(const std::string& list, const std::string& scheme);
// Whether the host stands in the list, letter by letter.
bool IsBypassed(const std::string& host, const std::string& list);

} // namespace network
