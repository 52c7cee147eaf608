#include "qt-platform/ProxyAuthenticator.h"

#include <utility>

#include <boost/algorithm/string/erase.hpp>

#include <QLoggingCategory>

#include "network/proxy/NetworkConnectivity.h"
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
    QNetworkProxyFactory::setApplicationProxyFactory(
        new RelayedProxies(_relay, _connectivity->GetProxyPasswords()));
}

ProxyAuthenticator::~ProxyAuthenticator() {
    QNetworkProxyFactory::setApplicationProxyFactory(nullptr);
}

network::ProxyAddress ProxyAuthenticator::startRequest(const QNetworkProxy& door) {
    const auto proxy = _relay->proxyBehind(door.port());
    // A server behind the proxy can ask for a proxy's password, too.
    if (door.hostName() != network::ProxyRelay::host || proxy.host.empty()) {
        qCWarning(category, "Somebody who is no proxy wants a proxy's password.");
        return {};
    }
    const auto name = network::nameOfProxy(proxy.host, proxy.port);
    qCInfo(category, " proxy authentication required for %s", name.c_str());
    const std::lock_guard lock(_mutex);
    if (std::exchange(_question, name) != name) return proxy;
    qCInfo(category, "proxy credentials already requested");
    return {};
}

std::string ProxyAuthenticator::openQuestion() const {
    const std::lock_guard lock(_mutex);
    return _question;
}

void ProxyAuthenticator::setCredentials(const std::string& proxy, const std::wstring& user,
                                        const std::wstring& password) {
    const auto name = common::toLowerAscii(boost::erase_all_copy(proxy, " "));
    _connectivity->GetProxyPasswords()->enter(name, {text::toUtf8(user), text::toUtf8(password)});
    const std::lock_guard lock(_mutex);
    if (name == _question) _question.clear();
    qCDebug(category, "new credentials have been set");
}

void ProxyAuthenticator::requestCancelled() {
    const std::lock_guard lock(_mutex);
    _question.clear();
}
