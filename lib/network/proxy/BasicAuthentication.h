#pragma once

#include "network/proxy/INetworkAuthentication.h"

namespace network {

class BasicAuthentication final : public INetworkAuthentication {
public:
    explicit BasicAuthentication(std::shared_ptr<ProxyAccount> account) : _account(std::move(account)) {}

    std::string GetSchemeName() const override { return "Basic"; }
    std::string GetAuthorization() override;
    void ProcessChallenge(const std::string&) override {}
    bool CanAuthenticate() override;

private:
    const std::shared_ptr<ProxyAccount> _account;
};

} // namespace network
