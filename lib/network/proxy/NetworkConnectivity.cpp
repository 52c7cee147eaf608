#include "network/proxy/NetworkConnectivity.h"

#include "system/ConsoleUser.h"

namespace network {

void NetworkConnectivity::ResetConnectivityCheck() {
    if (!_isOffline) RestartConnectivityWindow();
}

bool NetworkConnectivity::IsConnected() {
    return !_isOffline && CheckConnected();
}

URL NetworkConnectivity::FindProxy(const std::string& url) {
    return _proxy.host.empty() ? GetProxyForURL(url) : _proxy;
}

void NetworkConnectivity::SetHindrance(Hindrance hindrance) {
    if (hindrance != Hindrance::None) SetFailed();
    if (_hindrance.exchange(hindrance) != hindrance && hindrance != Hindrance::None)
        _logger.info("On the way to the servers: %s", toString(hindrance));
}

bool NetworkConnectivity::TriesWithoutProxy() {
    const bool hasFailed = _hasFailed.exchange(false);
    const bool isLastUsers = common::util::AsConsoleUser().isMissing();
    return _triesWithoutProxy = isLastUsers && _triesWithoutProxy != hasFailed;
}

} // namespace network
