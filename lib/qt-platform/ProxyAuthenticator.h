#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "network/socket/Connector.h"
#include "qt-platform/Handler.h"
#include "qt-platform/IProxyAuthenticator.h"

namespace common::credentialstorage {
class ICredentialStorage;
}

namespace network {
class ProxyRelay;
}

// Has the network state and the relay of the process, and knows which proxy password the owner was asked for.
class ProxyAuthenticator final : public IProxyAuthenticator {
public:
    // The storage may be null, and must outlive the authenticator.
    explicit ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage);
    ~ProxyAuthenticator() override;

    // Call this when a proxy asks for a login. Returns the proxy whose password the owner must enter. The
    // host is empty when the owner was already asked, or when no proxy has asked.
    network::Place startRequest(const std::string& proxy);
    // Called on a Qt thread.
    void setRequestHandler(std::function<void(const std::string& description)> handler) {
        _requestHandler.set(std::move(handler));
    }
    void askOwner(const std::string& proxy);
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
