#include "network/proxy/BasicAuthentication.h"

#include "network/proxy/INetworkConnectivity.h"
#include "text/Base64.h"

namespace network {

bool BasicAuthentication::CanAuthenticate() {
    if (!_password.empty()) _credentials->RefuseProxyCredentials(_user, _password);
    _credentials->GetProxyCredentials(_user, _password);
    return !_user.empty() && !_password.empty();
}

std::string BasicAuthentication::GetAuthorization() {
    const auto text = _user + ':' + _password;
    return conversion::Base64Encode(text.data(), text.size());
}

} // namespace network
