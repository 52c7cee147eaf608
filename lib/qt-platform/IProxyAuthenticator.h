#pragma once

#include <memory>
#include <string>

namespace network {
class INetworkConnectivity;
}

// Who is to be asked for a proxy's password, and what for. May be used from any thread.
class IProxyAuthenticator {
public:
    virtual ~IProxyAuthenticator() = default;

    // The owner has been asked for this proxy's password and has not answered yet. Empty when there is no
    // question.
    virtual std::string openQuestion() const = 0;
    // What the user entered for a proxy, which goes by its question. Kept for the next start too, where there
    // is a storage.
    virtual void setCredentials(const std::string& proxy, const std::wstring& user,
                                const std::wstring& password) = 0;
    // There is another way. The next challenge is a question again.
    virtual void requestCancelled() = 0;

    // What is known of the way to the network. Whoever else of the process goes there can have the proxies'
    // passwords from it.
    virtual std::shared_ptr<network::INetworkConnectivity> connectivity() const = 0;
};
