#pragma once

#include <memory>
#include <string>
#include <utility>

#include "network/proxy/ProxyPasswords.h"

namespace network {

// The login that one connection sends to its proxy.
class ProxyAccount {
public:
    using Form = ProxyPasswords::Form;

    ProxyAccount(std::shared_ptr<ProxyPasswords> passwords, Proxy proxy)
        : _passwords(std::move(passwords)), _proxy(std::move(proxy)) {}

    const Proxy& proxy() const { return _proxy; }

    // Chooses a login for this form. Returns false when there is none.
    bool choose(Form form) {
        _form = form;
        _login = _passwords->find(_proxy, form);
        return _login.isComplete();
    }
    const ProxyLogin& login() const { return _login; }

    // The proxy has accepted the login.
    void accept() {
        if (_login.isComplete()) _passwords->accept(_proxy, _form, _login);
    }
    // The proxy has refused the login. Returns false when none was sent.
    bool refuse() {
        if (!_login.isComplete()) return false;
        _passwords->refuse(_proxy, _form, std::exchange(_login, {}));
        return true;
    }

private:
    const std::shared_ptr<ProxyPasswords> _passwords;
    const Proxy _proxy;
    Form _form = Form::None;
    ProxyLogin _login;
};

} // namespace network
