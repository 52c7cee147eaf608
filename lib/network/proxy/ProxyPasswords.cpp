#include "network/proxy/ProxyPasswords.h"

#include "common/logging/Logger.h"
#include "system/ConsoleUser.h"
#include "system/ICredentialStorage.h"
#include "text/Text.h"

namespace network {
namespace {

using common::util::AsConsoleUser;

constexpr auto pauseAfterRefusal = std::chrono::hours(1);

std::string nameOf(const std::string& proxy, ProxyPasswords::Form form) {
    static constexpr const char* forms[] = {"None", "Basic", "Digest", "NTLM"};
    return std::string("com.Ostrel.Solvane.ProxyCredentials/") + forms[static_cast<int>(form)] + '/' + proxy;
}

std::string copyOf(const std::string& name, const Proxy& proxy) {
    return proxy.user.empty() ? name : name + '/' + proxy.user;
}

} // namespace

void ProxyPasswords::enter(const std::string& proxy, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    const auto& [asking, form] = _questions[proxy];
    const auto name = nameOf(proxy, form), copy = copyOf(name, asking);
    _entered[copy] = login;
    _refusals.erase(copy);
    save(copy, login);
    const AsConsoleUser console;
    if (console.isOther() && asking.isFor(console)) save(name, login);
}

ProxyLogin ProxyPasswords::find(const Proxy& proxy, Form form) {
    const std::lock_guard lock(_mutex);
    const auto name = nameOf(proxy.name(), form), copy = copyOf(name, proxy);
    const auto loadUsers = [&] {
        const AsConsoleUser console;
        return console.isOther() && proxy.isFor(console) ? load(name) : ProxyLogin();
    };
    const auto& refusal = _refusals[copy];
    for (const auto& login : {_entered[copy], loadUsers(), load(copy), proxy.login}) {
        const bool isRefused = login == refusal.login && std::chrono::steady_clock::now() < refusal.end;
        if (login.isComplete() && !isRefused) return login;
    }
    _questions[proxy.name()] = {proxy, form};
    return {};
}

void ProxyPasswords::accept(const Proxy& proxy, Form form, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    const auto copy = copyOf(nameOf(proxy.name(), form), proxy);
    if (!(login == proxy.login) && !(login == load(copy))) save(copy, login);
}

void ProxyPasswords::refuse(const Proxy& proxy, Form form, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    _refusals[copyOf(nameOf(proxy.name(), form), proxy)] = {
        login, std::chrono::steady_clock::now() + pauseAfterRefusal};
    common::Logger("ProxyPasswords").warning("The proxy %s refuses the password.", proxy.name().c_str());
}

ProxyLogin ProxyPasswords::load(const std::string& name) const {
    std::wstring user, password;
    const bool isStored = _storage && _storage->load(text::toWide(name), user, password);
    return isStored ? ProxyLogin{text::toUtf8(user), text::toUtf8(password)} : ProxyLogin();
}

void ProxyPasswords::save(const std::string& name, const ProxyLogin& login) const {
    if (_storage &&
        _storage->save(text::toWide(name), text::toWide(login.user), text::toWide(login.password)))
        return;
    common::Logger("ProxyPasswords")
        .warning("failed to store credentials, only in-memory storage is available");
}

} // namespace network
