#pragma once

#include "common/logging/Logger.h"
#include "network/proxy/INetworkAuthentication.h"
#include "sspi.h"

namespace network {

// NTLM and Negotiate authentication by Windows: first as the signed-in user, then with the login that the
// customer has entered.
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
    // The last token is sent. The proxy can only accept or refuse the login now.
    bool _isComplete = false;
};

} // namespace network
