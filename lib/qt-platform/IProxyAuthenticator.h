#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace network {
class ProxyPasswords;
}

// Who is to be asked for a proxy's password, and what for. May be used from any thread.
class IProxyAuthenticator {
public:
    virtual ~IProxyAuthenticator() = default;

    // Looks for the proxy; true when there is one.
    virtual bool updateHostInformation() = 0;
    // The one that has asked last, or was found after that.
    virtual bool hasProxy() const = 0;
    virtual std::string host() const = 0;
    virtual std::uint16_t port() const = 0;

    // The owner has been asked for this proxy's password and has not answered yet.
    virtual bool isRequestingCredentials() const = 0;
    // What the user entered for a proxy, which goes by its question. Kept for the next start too, where there
    // is a storage.
    virtual void setCredentials(const std::string& proxy, const std::wstring& user,
                                const std::wstring& password) = 0;
    // The user has given none. What is known stays, and the next challenge is a question again.
    virtual void requestCancelled() = 0;

    // For whoever else of the process speaks to proxies.
    virtual std::shared_ptr<network::ProxyPasswords> passwords() const = 0;
};
