#pragma once

#include <memory>
#include <string>
#include <vector>

#include "network/proxy/ProxyAccount.h"

namespace network {

// One way to tell a proxy who it is dealing with. An object lasts for the rounds of one negotiation, and
// gives each login of the account once.
class INetworkAuthentication {
public:
    virtual ~INetworkAuthentication() = default;

    virtual std::string GetSchemeName() const = 0;
    // What follows the name in the header of the next request; empty for no header.
    virtual std::string GetAuthorization() = 0;
    // What followed the name in the proxy's question.
    virtual void ProcessChallenge(const std::string& challenge) = 0;
    // Whether there is something to answer with.
    virtual bool CanAuthenticate() = 0;
    virtual bool CanRetryAfterForbidden() { return false; }
};

// The safest of the offered schemes, as its place among them; -1 when none is known.
int ChooseAuthenticationScheme(const std::vector<std::string>& offered);
// Null for an unknown scheme. The address is that of the tunnel's other end.
std::unique_ptr<INetworkAuthentication> CreateAuthentication(std::shared_ptr<ProxyAccount> account,
                                                             const std::string& address,
                                                             const std::string& scheme);
SocketSignals::ProxyAuthenticationMethod ToProxyAuthenticationMethod(const std::string& scheme);

} // namespace network
