#pragma once

#include <QNetworkProxyFactory>

namespace loggerprocess {

// What is on this computer is reached directly, everything else as the system is configured.
class NetworkProxyFactory final : public QNetworkProxyFactory {
public:
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;
};

} // namespace loggerprocess
