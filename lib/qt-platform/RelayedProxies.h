#pragma once

#include <memory>

#include <QNetworkProxy>

namespace network {
class ProxyRelay;
}

// Has all of Qt use the HTTP proxies that are set, and reach them through the relay, so that it never learns
// a password.
class RelayedProxies final : public QNetworkProxyFactory {
public:
    explicit RelayedProxies(std::shared_ptr<network::ProxyRelay> relay) : _relay(std::move(relay)) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const std::shared_ptr<network::ProxyRelay> _relay;
};
