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

namespace common::util {
class AsConsoleUser;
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
// Anybody can set a proxy for themselves, which may be a program of theirs. So with a service, whose users
// come and go, a proxy gets the logins of the user whose settings have named it last, and nobody else's. One
// that is set for the computer gets everybody's.
//
// A proxy goes by the name above. Any thread may ask.
class ProxyPasswords {
public:
    // From the one that anybody can read to the safest.
    using Form = SocketSignals::ProxyAuthenticationMethod;

    // Without a storage they last as long as this object. It must outlive it.
    explicit ProxyPasswords(common::credentialstorage::ICredentialStorage* storage = nullptr);

    // Whose settings name the proxy, or an empty name, and the login that may stand beside it there. What has
    // been entered goes before it.
    void learn(const std::string& proxy, const std::string& user, const ProxyLogin& login);
    // Whether the proxy may get this user's logins, the one for Windows too.
    bool isFor(const std::string& proxy, const common::util::AsConsoleUser& user);

    // In answer to the proxy's latest questions.
    void enter(const std::string& proxy, const ProxyLogin& login);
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

    // A service takes the one of the user at the console, who can change it at any time. Its own copies are
    // for the time when nobody is signed in.
    ProxyLogin load(const std::string& name, const std::string& user) const;
    ProxyLogin loadOwn(const std::string& name, const std::string& copy) const;
    bool store(const std::string& name, const ProxyLogin& login) const;
    // The copy, beside what may have been stored for its user.
    void save(const std::string& copy, const ProxyLogin& login, bool isStored = true);
    void saveForUser(const std::string& name, const std::string& user, const ProxyLogin& login);
    ProxyLogin choose(const std::string& proxy, Form form);

    common::credentialstorage::ICredentialStorage* const _storage;
    std::mutex _mutex;
    // Whose settings have named each proxy.
    std::map<std::string, std::string> _users;
    // What could not be stored, by the name of its copy.
    std::map<std::string, ProxyLogin> _unstored;
    std::map<std::string, Refusal> _refusals;
    // The safest form in which a proxy has asked in vain.
    std::map<std::string, Form> _questions;
};

} // namespace network
