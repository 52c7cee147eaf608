#include "network/proxy/BasicAuthentication.h"

#include "text/Base64.h"

namespace network {

bool BasicAuthentication::CanAuthenticate() {
    _account->refuse();
    return _account->choose(ProxyAccount::Form::Basic);
}

std::string BasicAuthentication::GetAuthorization() {
    const auto text = _account->login().user + ':' + _account->login().password;
    return conversion::Base64Encode(text.data(), text.size());
}

} // namespace network
