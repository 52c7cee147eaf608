#pragma once

#include <memory>
#include <mutex>

#include "network/proxy/ProxyPasswords.h"
#include "qt-platform/IProxyAuthenticator.h"

class QNetworkProxy;

namespace common::credentialstorage {
class ICredentialStorage;
}

namespace network {
class ProxyRelay;
}

// Has Qt reach the proxies through the relay, which answers them, and knows which question is open.
class ProxyAuthenticator final : public IProxyAuthenticator {
public:
    // The storage may be null and must outlive the authenticator.
    explicit ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage);
    ~ProxyAuthenticator() override;

    // Qt tells of a question. The proxy whose password the owner is to be asked for; no host when it is the
    // question that is open, or no proxy's.
    network::ProxyAddress startRequest(const QNetworkProxy& door);
    const std::shared_ptr<network::ProxyRelay>& relay() const { return _relay; }

    // IProxyAuthenticator
    std::string openQuestion() const override;
    void setCredentials(const std::string& proxy, const std::wstring& user,
                        const std::wstring& password) override;
    void requestCancelled() override;
    std::shared_ptr<network::INetworkConnectivity> connectivity() const override { return _connectivity; }

private:
    const std::shared_ptr<network::INetworkConnectivity> _connectivity;
    const std::shared_ptr<network::ProxyRelay> _relay;

    mutable std::mutex _mutex;
    std::string _question;
};
