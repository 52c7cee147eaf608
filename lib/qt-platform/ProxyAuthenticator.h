#pragma once

#include <memory>
#include <mutex>

#include "qt-platform/IProxyAuthenticator.h"
#include "qt-platform/ProxySearch.h"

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

    // Qt tells of a question. The proxy whose password the owner is to be asked for; none when it is the
    // question that is open, or no proxy's.
    ProxyHost startRequest(const QNetworkProxy& door);
    const network::ProxyRelay& relay() const { return *_relay; }

    // IProxyAuthenticator
    bool updateHostInformation() override;
    bool hasProxy() const override;
    std::string host() const override;
    std::uint16_t port() const override;
    bool isRequestingCredentials() const override;
    void setCredentials(const std::string& proxy, const std::wstring& user,
                        const std::wstring& password) override;
    void requestCancelled() override;
    std::shared_ptr<network::ProxyPasswords> passwords() const override { return _passwords; }

private:
    const std::shared_ptr<network::ProxyPasswords> _passwords;
    const std::shared_ptr<network::ProxyRelay> _relay;

    mutable std::mutex _mutex;
    ProxyHost _proxy;
    bool _isRequesting = false;
};
