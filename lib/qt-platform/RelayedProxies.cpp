#include "qt-platform/RelayedProxies.h"

#include "network/proxy/ProxyRelay.h"
#include "qt-platform/ProxySearch.h"

QList<QNetworkProxy> RelayedProxies::queryProxy(const QNetworkProxyQuery& query) {
    const auto proxy = findProxy(query);
    if (proxy.type() != QNetworkProxy::HttpProxy) return {proxy};
    QNetworkProxy door(QNetworkProxy::HttpProxy, network::ProxyRelay::host,
                       _relay->doorTo(proxy.hostName().toStdString(), proxy.port()));
    // For plain addresses, too.
    door.setCapabilities(QNetworkProxy::TunnelingCapability | QNetworkProxy::HostNameLookupCapability);
    door.setRawHeader("Proxy-Authorization", QByteArray::fromStdString(_relay->authorization()));
    return {door};
}
