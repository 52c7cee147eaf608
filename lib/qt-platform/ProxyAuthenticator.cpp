#include "qt-platform/ProxyAuthenticator.h"

#include <boost/algorithm/string/erase.hpp>

#include <QLoggingCategory>

#include "network/proxy/ProxyPasswords.h"
#include "network/proxy/ProxyRelay.h"
#include "qt-platform/RelayedProxies.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"

namespace {

Q_LOGGING_CATEGORY(category, "ProxyAuthenticator")

} // namespace

ProxyAuthenticator::ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage)
    : _passwords(std::make_shared<network::ProxyPasswords>(storage)),
      _relay(std::make_shared<network::ProxyRelay>(_passwords)) {
    QNetworkProxyFactory::setApplicationProxyFactory(new RelayedProxies(_relay));
}

ProxyAuthenticator::~ProxyAuthenticator() {
    QNetworkProxyFactory::setApplicationProxyFactory(nullptr);
}

ProxyHost ProxyAuthenticator::startRequest(const QNetworkProxy& door) {
    const auto [name, port] = _relay->proxyBehind(door.port());
    // A server behind the proxy can ask for a proxy's password, too.
    if (door.hostName() != network::ProxyRelay::host || name.empty()) {
        qCWarning(category, "Somebody who is no proxy wants a proxy's password.");
        return {};
    }
    qCInfo(category, " proxy authentication required for %s:%u", name.c_str(), port);
    const ProxyHost proxy{QString::fromStdString(name), port};
    const std::lock_guard lock(_mutex);
    if (_isRequesting && _proxy == proxy) {
        qCInfo(category, "proxy credentials already requested");
        return {};
    }
    _proxy = proxy;
    _isRequesting = true;
    return proxy;
}

bool ProxyAuthenticator::updateHostInformation() {
    const auto proxy = findProxy();
    const std::lock_guard lock(_mutex);
    if (!_isRequesting) _proxy = proxy;
    return static_cast<bool>(_proxy);
}

bool ProxyAuthenticator::hasProxy() const {
    const std::lock_guard lock(_mutex);
    return static_cast<bool>(_proxy);
}

std::string ProxyAuthenticator::host() const {
    const std::lock_guard lock(_mutex);
    return _proxy.name.toStdString();
}

std::uint16_t ProxyAuthenticator::port() const {
    const std::lock_guard lock(_mutex);
    return _proxy.port;
}

bool ProxyAuthenticator::isRequestingCredentials() const {
    const std::lock_guard lock(_mutex);
    return _isRequesting;
}

void ProxyAuthenticator::setCredentials(const std::string& proxy, const std::wstring& user,
                                        const std::wstring& password) {
    const auto name = common::toLowerAscii(boost::erase_all_copy(proxy, " "));
    _passwords->enter(name, {text::toUtf8(user), text::toUtf8(password)});
    const std::lock_guard lock(_mutex);
    if (name == network::nameOfProxy(_proxy.name.toStdString(), _proxy.port)) _isRequesting = false;
    qCDebug(category, "new credentials have been set");
}

void ProxyAuthenticator::requestCancelled() {
    const std::lock_guard lock(_mutex);
    _isRequesting = false;
}
