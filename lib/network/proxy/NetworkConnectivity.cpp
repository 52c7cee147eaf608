#include "network/proxy/NetworkConnectivity.h"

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

void NetworkConnectivity::SetProxyCredentials(const std::string& user, const std::string& password) {
    _user = user;
    _password = password;
    _areRefused = false;
}

void NetworkConnectivity::GetProxyCredentials(std::string& user, std::string& password) const {
    user = _areRefused ? std::string() : _user;
    password = _areRefused ? std::string() : _password;
}

void NetworkConnectivity::RefuseProxyCredentials(const std::string& user, const std::string& password) {
    // Others may have come meanwhile.
    if (user != _user || password != _password) return;
    _areRefused = true;
    _logger.warning("The proxy refuses the credentials, they are not tried again.");
}

} // namespace network
