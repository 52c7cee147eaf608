#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>

#include "network/proxy/SocketSignals.h"

namespace common::credentialstorage {
class ICredentialStorage;
}

namespace network {

struct ProxyLogin {
    std::string user;
    std::string password;

    bool isComplete() const { return !user.empty() && !password.empty(); }
    bool operator==(const ProxyLogin& other) const {
        return user == other.user && password == other.password;
    }
};

struct ProxyAddress {
    std::string host;
    std::uint16_t port = 0;
};
// "host:port", or "[fd77::2]:3131".
std::string nameOfProxy(const std::string& host, std::uint16_t port);

// What the customer has entered for each proxy. Nobody else gets it, and nobody in a form that is easier to
// read than the one that it was entered or taken for.
//
// A proxy goes by the name above. Any thread may ask.
class ProxyPasswords {
public:
    // From the one that anybody can read to the safest.
    using Form = SocketSignals::ProxyAuthenticationMethod;

    // Without a storage they last as long as this object. It must outlive it.
    explicit ProxyPasswords(common::credentialstorage::ICredentialStorage* storage = nullptr);

    // Of a service: whose settings say where the proxy is. Its own copies are for the time when nobody is
    // signed in, and each belongs to who has entered it.
    void setUser(const std::string& user);

    // In answer to the proxy's latest questions.
    void enter(const std::string& proxy, const ProxyLogin& login);
    // Stands where the proxy is set. What has been entered goes before it.
    void learn(const std::string& proxy, const ProxyLogin& login);
    // Incomplete when there is none that the proxy may be told in this form.
    ProxyLogin find(const std::string& proxy, Form form);
    void accept(const std::string& proxy, Form form, const ProxyLogin& login);
    // It is not given again for a while: a few wrong answers lock their user out.
    void refuse(const std::string& proxy, const ProxyLogin& login);

private:
    struct Refusal {
        ProxyLogin login;
        std::chrono::steady_clock::time_point end;
    };

    // A service takes the one of the user at the console, who can change it at any time.
    ProxyLogin load(const std::string& name) const;
    ProxyLogin loadOwn(const std::string& name) const;
    void save(const std::string& name, const ProxyLogin& login);
    void saveForUser(const std::string& name, const ProxyLogin& login);
    ProxyLogin choose(const std::string& proxy, Form form);
    std::string copyOf(const std::string& name) const;

    common::credentialstorage::ICredentialStorage* const _storage;
    std::mutex _mutex;
    std::string _user;
    // What could not be stored.
    std::map<std::string, ProxyLogin> _unstored;
    std::map<std::string, Refusal> _refusals;
    // The safest form in which a proxy has asked in vain.
    std::map<std::string, Form> _questions;
};

} // namespace network
