#include "qt-platform/RelayedProxies.h"

#include <QUrl>

#include "network/proxy/ProxyRelay.h"

QList<QNetworkProxy> RelayedProxies::queryProxy(const QNetworkProxyQuery& query) {
    const auto url = query.url();
    const auto proxy = _search.find(url.scheme().toStdString(), url.host().toStdString(), *_passwords);
    if (proxy.host.empty()) return {QNetworkProxy::NoProxy};
    QNetworkProxy door(QNetworkProxy::HttpProxy, network::ProxyRelay::host,
                       _relay->doorTo(proxy.host, proxy.port));
    // For plain addresses, too.
    door.setCapabilities(QNetworkProxy::TunnelingCapability | QNetworkProxy::HostNameLookupCapability);
    door.setRawHeader("Proxy-Authorization", QByteArray::fromStdString(_relay->authorization()));
    return {door};
}

QList<QNetworkProxy> OwnDoor::queryProxy(const QNetworkProxyQuery& query) {
    auto proxies = proxyForQuery(query);
    const auto relay = _relay.lock();
    const auto proxy = relay ? relay->proxyBehind(proxies.front().port()) : network::ProxyAddress();
    _passage->isUsed = !proxy.host.empty();
    if (_passage->isUsed) proxies.front().setPort(relay->doorTo(proxy.host, proxy.port, _passage));
    return proxies;
}
