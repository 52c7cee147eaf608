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

// The logins that the customer has entered for proxies: one for each proxy, form and user. A Windows service
// has copies, for the time when no user is signed in. Can be used from any thread.
class ProxyPasswords {
public:
    using Form = SocketSignals::ProxyAuthenticationMethod;

    // Without a storage, the logins last as long as this object. The storage must outlive it.
    explicit ProxyPasswords(common::credentialstorage::ICredentialStorage* storage = nullptr)
        : _storage(storage) {}

    // Saves the login as the answer to the proxy's latest question.
    void enter(const std::string& proxy, const ProxyLogin& login);
    // Returns an incomplete login when there is none.
    ProxyLogin find(const Proxy& proxy, Form form);
    void accept(const Proxy& proxy, Form form, const ProxyLogin& login);
    // The login is not sent again for a while: a few wrong attempts would lock the user's account.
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
    // By the names under which they are stored.
    std::map<std::string, ProxyLogin> _entered;
    std::map<std::string, Refusal> _refusals;
};

} // namespace network
