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
