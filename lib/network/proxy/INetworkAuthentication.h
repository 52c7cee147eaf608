#pragma once

#include <memory>
#include <string>
#include <vector>

#include "network/proxy/ProxyAccount.h"

namespace network {

// One scheme to sign in at a proxy. An object lasts for one negotiation, and sends each login of the account
// once.
class INetworkAuthentication {
public:
    virtual ~INetworkAuthentication() = default;

    virtual std::string GetSchemeName() const = 0;
    // The text after the scheme's name in the next request's header. Empty for no header.
    virtual std::string GetAuthorization() = 0;
    // Takes the text after the scheme's name in the proxy's answer.
    virtual void ProcessChallenge(const std::string& challenge) = 0;
    // Whether there is a login to send.
    virtual bool CanAuthenticate() = 0;
    virtual bool CanRetryAfterForbidden() { return false; }
};

// The index of the safest scheme among those offered, or -1 when none is known.
int ChooseAuthenticationScheme(const std::vector<std::string>& offered);
// Returns null for an unknown scheme. The address is the one to reach through the proxy.
std::unique_ptr<INetworkAuthentication> CreateAuthentication(std::shared_ptr<ProxyAccount> account,
                                                             const std::string& address,
                                                             const std::string& scheme);
SocketSignals::ProxyAuthenticationMethod ToProxyAuthenticationMethod(const std::string& scheme);

} // namespace network
