#include "network/proxy/ProxyPasswords.h"

#include <algorithm>
#include <vector>

#include "common/logging/Logger.h"
#include "system/ConsoleUser.h"
#include "system/ICredentialStorage.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"

namespace network {
namespace {

using common::util::AsConsoleUser;
using Form = ProxyPasswords::Form;

constexpr auto pauseAfterRefusal = std::chrono::hours(1);
// Under the name alone, earlier versions kept one password for all proxies.
constexpr char storageName[] = "com.Ostrel.Solvane.ProxyCredentials";

// The safest first.
constexpr struct {
    Form form;
    const char* name;
} forms[] = {{Form::NTLM, "NTLM"}, {Form::Digest, "Digest"}, {Form::Basic, "Basic"}};

std::string nameOf(const std::string& proxy, const char* form) {
    return std::string(storageName) + '/' + form + '/' + proxy;
}

std::string nameOf(const std::string& proxy, Form form) {
    for (const auto& each : forms) {
        if (each.form == form) return nameOf(proxy, each.name);
    }
    return nameOf(proxy, "Basic");
}

std::string copyOf(const std::string& name, const std::string& user) {
    return user.empty() ? name : name + '/' + user;
}

// Whether a proxy may be answered for whom the console serves. It is from this user's settings, or from the
// computer's if there is no name.
bool isServed(const std::string& user, const AsConsoleUser& console) {
    return !console.isOther() || user.empty() || console.name() == user;
}

} // namespace

std::string nameOfProxy(const std::string& host, std::uint16_t port) {
    const auto name = common::toLowerAscii(host);
    return (name.find(':') == name.npos ? name : '[' + name + ']') + ':' + std::to_string(port);
}

ProxyPasswords::ProxyPasswords(common::credentialstorage::ICredentialStorage* storage) : _storage(storage) {}

void ProxyPasswords::learn(const std::string& proxy, const std::string& user, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    _users[proxy] = user;
    const auto name = nameOf(proxy, Form::Basic);
    if (login.isComplete() && !load(name, user).isComplete()) _unstored[copyOf(name, user)] = login;
}

bool ProxyPasswords::isFor(const std::string& proxy, const AsConsoleUser& user) {
    const std::lock_guard lock(_mutex);
    return isServed(_users[proxy], user);
}

void ProxyPasswords::enter(const std::string& proxy, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    const auto question = _questions.find(proxy);
    saveForUser(nameOf(proxy, question == _questions.end() ? Form::Basic : question->second), _users[proxy],
                login);
    if (question != _questions.end()) _questions.erase(question);
    _refusals.erase(proxy);
}

ProxyLogin ProxyPasswords::find(const std::string& proxy, Form form) {
    const std::lock_guard lock(_mutex);
    const auto login = choose(proxy, form);
    const auto refusal = _refusals.find(proxy);
    const bool isRefused = refusal != _refusals.end() && refusal->second.login == login &&
                           std::chrono::steady_clock::now() < refusal->second.end;
    if (login.isComplete() && !isRefused) return login;
    auto& question = _questions[proxy];
    question = std::max(question, form);
    return {};
}

// Each form has its own password: at the same address, another network may have another proxy.
ProxyLogin ProxyPasswords::choose(const std::string& proxy, Form form) {
    const auto& user = _users[proxy];
    std::vector<std::string> safer;
    for (const auto& each : forms) {
        const auto login = load(nameOf(proxy, each.name), user);
        if (!login.isComplete()) continue;
        const bool isTooGood = std::find(safer.begin(), safer.end(), login.password) != safer.end();
        if (each.form <= form && !isTooGood) return login;
        safer.push_back(login.password);
    }
    if (!safer.empty()) {
        common::Logger("ProxyPasswords")
            .warning("The proxy %s asks for a password in a less safe form than before, and does not get it.",
                     proxy.c_str());
        return {};
    }
    // The one of an earlier version belongs to the first proxy that asks.
    const auto former = load(storageName, user);
    if (former.isComplete()) {
        saveForUser(nameOf(proxy, form), user, former);
        saveForUser(storageName, user, {});
    }
    return former;
}

void ProxyPasswords::accept(const std::string& proxy, Form form, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    const auto copy = copyOf(nameOf(proxy, form), _users[proxy]);
    if (!(loadOwn(copy, copy) == login)) save(copy, login);
}

void ProxyPasswords::refuse(const std::string& proxy, const ProxyLogin& login) {
    const std::lock_guard lock(_mutex);
    _refusals[proxy] = {login, std::chrono::steady_clock::now() + pauseAfterRefusal};
    common::Logger("ProxyPasswords").warning("The proxy %s refuses the password.", proxy.c_str());
}

ProxyLogin ProxyPasswords::load(const std::string& name, const std::string& user) const {
    const AsConsoleUser console;
    if (!isServed(user, console)) return {};
    const auto copy = copyOf(name, user);
    return loadOwn(console.isMissing() ? copy : name, copy);
}

ProxyLogin ProxyPasswords::loadOwn(const std::string& name, const std::string& copy) const {
    if (const auto found = _unstored.find(copy); found != _unstored.end()) return found->second;
    std::wstring user, password;
    const bool isStored = _storage && _storage->load(text::toWide(name), user, password);
    return isStored ? ProxyLogin{text::toUtf8(user), text::toUtf8(password)} : ProxyLogin();
}

void ProxyPasswords::saveForUser(const std::string& name, const std::string& user, const ProxyLogin& login) {
    bool isStored = true;
    {
        const AsConsoleUser console;
        if (!isServed(user, console)) return;
        if (console.isOther()) isStored = store(name, login);
    }
    save(copyOf(name, user), login, isStored);
}

bool ProxyPasswords::store(const std::string& name, const ProxyLogin& login) const {
    return _storage &&
           _storage->save(text::toWide(name), text::toWide(login.user), text::toWide(login.password));
}

void ProxyPasswords::save(const std::string& copy, const ProxyLogin& login, bool isStored) {
    _unstored.erase(copy);
    if (store(copy, login) && isStored) return;
    common::Logger("ProxyPasswords")
        .warning("failed to store credentials, only in-memory storage is available");
    _unstored[copy] = login;
}

} // namespace network
