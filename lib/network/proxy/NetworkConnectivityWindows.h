#pragma once

#include <chrono>

#include "network/proxy/NetworkConnectivity.h"

namespace network {

// Asks Windows whether there is a network.
class NetworkConnectivityWindows final : public NetworkConnectivity {
public:
    void ResetConnectivityCheck() override;
    bool IsConnected() override;

private:
    std::chrono::steady_clock::time_point _lastCheck = std::chrono::steady_clock::now();
    // The result of the last check. Only true is kept for a while without asking again.
    bool _isConnected = true;
};

} // namespace network
