#include "logger-process/NetworkProxyFactory.h"

#include "system/ProxyAddress.h"

namespace loggerprocess {

QList<QNetworkProxy> NetworkProxyFactory::queryProxy(const QNetworkProxyQuery& query) {
    const auto host = query.peerHostName();
    if (host == "127.0.0.1" || host.toLower() == "localhost") return {QNetworkProxy::NoProxy};
    const auto proxies = systemProxyForQuery(query);
    if (!proxies.isEmpty() && proxies.front().type() != QNetworkProxy::NoProxy) return proxies;

    // What Qt does not see.
    const auto user = common::util::getProxyAddress();
    if (user.host.empty()) return {QNetworkProxy::NoProxy};
    return {{QNetworkProxy::HttpProxy, QString::fromStdString(user.host),
             QString::fromStdString(user.port).toUShort()}};
}

} // namespace loggerprocess
