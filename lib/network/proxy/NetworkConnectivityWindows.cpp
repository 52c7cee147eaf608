#include "network/proxy/NetworkConnectivityWindows.h"

#include "windows.h"
#include "wininet.h"

namespace network {
namespace {

constexpr auto checkInterval = std::chrono::seconds(5);

} // namespace

void NetworkConnectivityWindows::ResetConnectivityCheck() {
    _lastCheck = std::chrono::steady_clock::now();
    _isConnected = true;
}

bool NetworkConnectivityWindows::IsConnected() {
    const auto now = std::chrono::steady_clock::now();
    if (_isConnected && now - _lastCheck < checkInterval) return true;
    _lastCheck = now;
    DWORD flags = 0;
    _isConnected = InternetGetConnectedState(&flags, 0) != FALSE;
    return _isConnected;
}

} // namespace network
