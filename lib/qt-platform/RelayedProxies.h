#pragma once

#include <memory>

#include <QNetworkProxy>

#include "network/proxy/ProxyRelay.h"
#include "network/proxy/ProxySearch.h"

// The relay's port as a proxy for Qt.
QNetworkProxy toQtProxy(const network::ProxyRelay& relay, std::uint16_t relayPort);

// Makes Qt use the relay for each request that needs a proxy.
class RelayedProxies final : public QNetworkProxyFactory {
public:
    explicit RelayedProxies(std::shared_ptr<network::ProxyRelay> relay) : _relay(std::move(relay)) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const std::shared_ptr<network::ProxyRelay> _relay;
    network::ProxySearch _search;
};
