#pragma once

#include <memory>

#include <QNetworkProxy>

#include "network/proxy/ProxySearch.h"

namespace network {
class ProxyRelay;
}

// Has all of Qt use the HTTP proxies that are set, and reach them through the relay, so that it never learns
// a password.
class RelayedProxies final : public QNetworkProxyFactory {
public:
    RelayedProxies(std::shared_ptr<network::ProxyRelay> relay,
                   std::shared_ptr<network::ProxyPasswords> passwords)
        : _relay(std::move(relay)), _passwords(std::move(passwords)) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const std::shared_ptr<network::ProxyRelay> _relay;
    const std::shared_ptr<network::ProxyPasswords> _passwords;
    network::ProxySearch _search;
};
