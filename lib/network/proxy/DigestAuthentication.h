#pragma once

#include "network/proxy/INetworkAuthentication.h"

namespace network {

// RFC 2617 with MD5 and "auth".
class DigestAuthentication final : public INetworkAuthentication {
public:
    DigestAuthentication(std::shared_ptr<ProxyAccount> account, std::string uri)
        : _account(std::move(account)), _uri(std::move(uri)) {}

    std::string GetSchemeName() const override { return "Digest"; }
    std::string GetAuthorization() override;
    void ProcessChallenge(const std::string& challenge) override;
    bool CanAuthenticate() override;

private:
    const std::shared_ptr<ProxyAccount> _account;
    const std::string _uri;
    std::string _realm;
    std::string _nonce;
    std::string _opaque;
    // Only the proxy's question was too old, not what it got for an answer.
    bool _isStale = false;
};

} // namespace network
