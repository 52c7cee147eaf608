#include "network/proxy/NetworkConnectivity.h"

#include "network/URL.h"

namespace network {

void NetworkConnectivity::ResetConnectivityCheck() {
    if (!_isOffline) RestartConnectivityWindow();
}

bool NetworkConnectivity::IsConnected() {
    return !_isOffline && CheckConnected();
}

Proxies NetworkConnectivity::FindProxy(const std::string& address) {
    if (!_proxy.host.empty()) return {_proxy};
    URL url;
    return _useSystemProxy && ParseURL(address, url) ? _search.find(url.scheme, url.host) : Proxies();
}

void NetworkConnectivity::SetHindrance(Hindrance hindrance) {
    if (_hindrance.exchange(hindrance) != hindrance && hindrance != Hindrance::None)
        _logger.info("On the way to the servers: %s", toString(hindrance));
}

} // namespace network
