#pragma once

#include <cstdint>
#include <string>

// The one place of the process that knows the HTTP proxy and the credentials for it. May be used from any
// thread.
class IProxyAuthenticator {
public:
    virtual ~IProxyAuthenticator() = default;

    virtual bool hasProxy() const = 0;
    // What the user entered. Kept for the next start too, where there is a storage.
    virtual void setCredentials(const std::wstring& user, const std::wstring& password) = 0;

    // The steps of a challenge, told by those who meet it.
    virtual void requestingCredentials() = 0;
    virtual bool isRequestingCredentials() const = 0;
    // The user has given none. What is known stays, and the next challenge is a question again.
    virtual void requestCancelled() = 0;
    virtual void credentialsTried() = 0;
    virtual void credentialsAccepted() = 0;
    virtual bool hasCredentials() const = 0;

    // Looks for the proxy; true when there is one.
    virtual bool updateHostInformation() = 0;

    virtual std::string host() const = 0;
    virtual std::uint16_t port() const = 0;
    virtual std::wstring user() const = 0;
    virtual std::wstring password() const = 0;
};
