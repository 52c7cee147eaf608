#pragma once

#include "common/logging/Logger.h"
#include "network/proxy/INetworkAuthentication.h"
#include "sspi.h"

namespace network {

// Through the system: first as the signed-in user, then with what the customer has entered.
class NTLMAuthentication final : public INetworkAuthentication {
public:
    explicit NTLMAuthentication(std::shared_ptr<ProxyAccount> account);
    ~NTLMAuthentication() override;

    std::string GetSchemeName() const override { return "NTLM"; }
    std::string GetAuthorization() override;
    void ProcessChallenge(const std::string& challenge) override;
    bool CanAuthenticate() override { return _isReady; }
    bool CanRetryAfterForbidden() override;

private:
    bool acquireCredentials();
    SECURITY_STATUS takeStep(const std::string& challenge);
    void startAnew();

    common::Logger _logger{"NTLMAuthentication"};
    const std::shared_ptr<ProxyAccount> _account;
    bool _isCurrentUser = true;
    CredHandle _credentials{};
    CtxtHandle _context{};
    std::string _token;
    // There is a token to send.
    bool _isReady = false;
    // It is the last one. The proxy can only accept it or refuse the credentials.
    bool _isComplete = false;
};

} // namespace network
