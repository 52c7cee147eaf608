#include "logger-process/NetworkProxyFactory.h"

namespace loggerprocess {

QList<QNetworkProxy> NetworkProxyFactory::queryProxy(const QNetworkProxyQuery& query) {
    const auto host = query.peerHostName();
    if (host == "127.0.0.1" || host.toLower() == "localhost") return {QNetworkProxy::NoProxy};
    return systemProxyForQuery(query);
}

} // namespace loggerprocess
