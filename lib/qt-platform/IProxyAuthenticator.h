#pragma once

#include <memory>
#include <string>

namespace network {
class INetworkConnectivity;
}

// Asks the owner for proxy passwords, and stores the answers. Can be used from any thread.
class IProxyAuthenticator {
public:
    virtual ~IProxyAuthenticator() = default;

    // The proxy whose password the owner was asked for and has not entered yet. Empty when there is none.
    virtual std::string openQuestion() const = 0;
    // Stores the login that the customer has entered, as the answer to the proxy's question. With a storage,
    // it is kept for the next start.
    virtual void setCredentials(const std::string& proxy, const std::wstring& user,
                                const std::wstring& password) = 0;
    // The network was reached without the password. The next request of a proxy is a new question.
    virtual void requestCancelled() = 0;

    // The state of the network. Other parts of the process can use it to share the proxy passwords.
    virtual std::shared_ptr<network::INetworkConnectivity> connectivity() const = 0;
};
