#pragma once

#include "network/proxy/INetworkAuthentication.h"

namespace network {

class BasicAuthentication final : public INetworkAuthentication {
public:
    explicit BasicAuthentication(std::shared_ptr<INetworkConnectivity> credentials)
        : _credentials(std::move(credentials)) {}

    std::string GetSchemeName() const override { return "Basic"; }
    std::string GetAuthorization() override;
    void ProcessChallenge(const std::string&) override {}
    bool CanAuthenticate() override;

private:
    const std::shared_ptr<INetworkConnectivity> _credentials;
    // What the proxy has been given.
    std::string _user;
    std::string _password;
};

} // namespace network
