#include "network/proxy/NetworkConnectivity.h"

#include "network/URL.h"

namespace network {

Proxies NetworkConnectivity::FindProxy(const std::string& address) {
    if (!_proxy.host.empty()) return {_proxy};
    URL url;
    return ParseURL(address, url) ? _search.find(url.scheme, url.host) : Proxies();
}

void NetworkConnectivity::SetHindrance(Hindrance hindrance) {
    if (_hindrance.exchange(hindrance) != hindrance && hindrance != Hindrance::None)
        _logger.info("On the way to the servers: %s", toString(hindrance));
}

} // namespace network
