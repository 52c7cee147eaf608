/*
 * Holds the proxy passwords, the relay and the one open question to the owner. A proxy's demand
 * goes through startRequest(), which lets the same proxy through only once while its question is
 * open. Credentials for that proxy or a cancellation close the question, and the next demand is
 * asked again.
 */
#include "qt-platform/ProxyAuthenticator.h"

#include <utility>

#include <boost/algorithm/string/erase.hpp>

#include <QLoggingCategory>

#include "network/proxy/NetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/proxy/ProxyRelay.h"
#include "qt-platform/RelayedProxies.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"

namespace {

Q_LOGGING_CATEGORY(category, "ProxyAuthenticator")

std::shared_ptr<network::INetworkConnectivity> makeConnectivity(
    common::credentialstorage::ICredentialStorage* storage) {
    auto connectivity = std::make_shared<network::NetworkConnectivity>();
    connectivity->SetProxyPasswords(std::make_shared<network::ProxyPasswords>(storage));
    return connectivity;
}

} // namespace

ProxyAuthenticator::ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage)
    : _connectivity(makeConnectivity(storage)), _relay(std::make_shared<network::ProxyRelay>(_connectivity)) {
    // Qt takes ownership of the factory. The destructor sets null, which makes Qt delete it.
    QNetworkProxyFactory::setApplicationProxyFactory(new RelayedProxies(_relay));
}

ProxyAuthenticator::~ProxyAuthenticator() {
    QNetworkProxyFactory::setApplicationProxyFactory(nullptr);
}

network::Place ProxyAuthenticator::startRequest(const std::string& name) {
    if (name.empty()) {
        qCWarning(category, "Somebody who is no proxy wants a proxy's password.");
        return {};
    }
    qCInfo(category, " proxy authentication required for %s", name.c_str());
    const std::lock_guard lock(_mutex);
    // Stores the new name and compares the old one in a single step. A different proxy replaces
    // the open question; the same one changes nothing.
    if (std::exchange(_question, name) != name) {
        // The name must end with a colon and a decimal port. "proxy.local:8080" gives the host
        // "proxy.local" and the port 8080. The last colon counts, so a host may contain others.
        const auto colon = name.rfind(':');
        return {name.substr(0, colon), static_cast<std::uint16_t>(std::stoi(name.substr(colon + 1)))};
    }
    qCInfo(category, "proxy credentials already requested");
    return {};
}

void ProxyAuthenticator::askOwner(const std::string& proxy) {
    if (!_requestHandler) return qWarning("Cannot call the ui for proxy credentials");
    const auto asking = startRequest(proxy);
    // The lock is already released here, so the handler may call back into this object.
    if (!asking.host.empty()) _requestHandler(asking.host + " : " + std::to_string(asking.port));
}

std::string ProxyAuthenticator::openQuestion() const {
    const std::lock_guard lock(_mutex);
    return _question;
}

void ProxyAuthenticator::setCredentials(const std::string& proxy, const std::wstring& user,
                                        const std::wstring& password) {
    // Turns the description shown to the owner back into a name: "Proxy.local : 8080" becomes
    // "proxy.local:8080", the form in which the question is compared.
    const auto name = common::toLowerAscii(boost::erase_all_copy(proxy, " "));
    _connectivity->GetProxyPasswords()->enter(name, {text::toUtf8(user), text::toUtf8(password)});
    const std::lock_guard lock(_mutex);
    // A late answer for another proxy is stored but leaves the current question open.
    if (name == _question) _question.clear();
    qCDebug(category, "new credentials have been set");
}

void ProxyAuthenticator::requestCancelled() {
    const std::lock_guard lock(_mutex);
    _question.clear();
}
