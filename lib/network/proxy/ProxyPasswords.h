#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <string>

#include "network/proxy/Proxy.h"
#include "network/proxy/SocketSignals.h"

namespace common::credentialstorage {
class ICredentialStorage;
}

namespace network {

// What the customer has entered: one login for each proxy, form and user, as a browser keeps them. A service
// has copies, for the time when nobody is signed in. Any thread may ask.
class ProxyPasswords {
public:
    using Form = SocketSignals::ProxyAuthenticationMethod;

    // Without a storage they last as long as this object. It must outlive it.
    explicit ProxyPasswords(common::credentialstorage::ICredentialStorage* storage = nullptr)
        : _storage(storage) {}

    // In answer to the latest question of the proxy with this name.
    void enter(const std::string& proxy, const ProxyLogin& login);
    // Incomplete when there is none.
    ProxyLogin find(const Proxy& proxy, Form form);
    void accept(const Proxy& proxy, Form form, const ProxyLogin& login);
    // It is not given again for a while: a few wrong answers lock their user out.
    void refuse(const Proxy& proxy, Form form, const ProxyLogin& login);

private:
    struct Question {
        Proxy proxy;
        Form form = Form::Basic;
    };
    struct Refusal {
        ProxyLogin login;
        std::chrono::steady_clock::time_point end;
    };

    ProxyLogin load(const std::string& name) const;
    void save(const std::string& name, const ProxyLogin& login) const;

    common::credentialstorage::ICredentialStorage* const _storage;
    std::mutex _mutex;
    std::map<std::string, Question> _questions;
    // By the names of their copies.
    std::map<std::string, ProxyLogin> _entered;
    std::map<std::string, Refusal> _refusals;
};

} // namespace network
