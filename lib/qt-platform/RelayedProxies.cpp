#include "qt-platform/RelayedProxies.h"

#include <QUrl>

QNetworkProxy toQtProxy(const network::ProxyRelay& relay, std::uint16_t relayPort) {
    QNetworkProxy proxy(QNetworkProxy::HttpProxy, network::ProxyRelay::host, relayPort);
    // Plain HTTP requests use a tunnel, too.
    proxy.setCapabilities(QNetworkProxy::TunnelingCapability | QNetworkProxy::HostNameLookupCapability);
    proxy.setRawHeader("Proxy-Authorization", QByteArray::fromStdString(relay.authorization()));
    return proxy;
}

QList<QNetworkProxy> RelayedProxies::queryProxy(const QNetworkProxyQuery& query) {
    const auto url = query.url();
    const auto proxies = _search.find(url.scheme().toStdString(), url.host().toStdString());
    if (proxies.empty()) return {QNetworkProxy::NoProxy};
    return {toQtProxy(*_relay, _relay->portTo(proxies))};
}
