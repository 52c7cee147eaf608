#include "network/proxy/NetworkConnectivity.h"

namespace network {

void NetworkConnectivity::ResetConnectivityCheck() {
    if (!_isOffline) RestartConnectivityWindow();
}

bool NetworkConnectivity::IsConnected() {
    return !_isOffline && CheckConnected();
}

Proxies NetworkConnectivity::FindProxy(const std::string& url) {
    return _proxy.host.empty() ? GetProxyForURL(url) : Proxies{_proxy};
}

void NetworkConnectivity::SetHindrance(Hindrance hindrance) {
    if (_hindrance.exchange(hindrance) != hindrance && hindrance != Hindrance::None)
        _logger.info("On the way to the servers: %s", toString(hindrance));
}

} // namespace network
