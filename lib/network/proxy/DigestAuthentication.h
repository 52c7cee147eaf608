#pragma once

#include "network/proxy/INetworkAuthentication.h"

namespace network {

// Digest authentication (RFC 2617) with MD5 and "auth".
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
    // The proxy's nonce was too old. The password may still be right.
    bool _isStale = false;
};

} // namespace network
