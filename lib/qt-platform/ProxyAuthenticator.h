#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "network/socket/Connector.h"
#include "qt-platform/Handler.h"
#include "qt-platform/IProxyAuthenticator.h"

class QAuthenticator;

namespace common::credentialstorage {
class ICredentialStorage;
}

namespace network {
class ProxyRelay;
}

// Has the way to the network, with the relay that answers the proxies, and knows which question is open.
class ProxyAuthenticator final : public IProxyAuthenticator {
public:
    // The storage may be null and must outlive the authenticator.
    explicit ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage);
    ~ProxyAuthenticator() override;

    // Qt tells of a question. The proxy whose password the owner is to be asked for; no host when it is the
    // question that is open, or no proxy's.
    network::Place startRequest(const QAuthenticator& question);
    // Called on one of Qt's threads.
    void setRequestHandler(std::function<void(const std::string& description)> handler) {
        _requestHandler.set(std::move(handler));
    }
    void askOwner(const QAuthenticator& question);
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
    Handler<const std::string&> _requestHandler;
};
