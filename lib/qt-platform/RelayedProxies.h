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
    // With `ownPort`, the request gets a port of its own and can see how many bytes have passed.
    explicit RelayedProxies(std::shared_ptr<network::ProxyRelay> relay,
                            std::shared_ptr<network::RelayPort> ownPort = nullptr)
        : _relay(std::move(relay)), _ownPort(std::move(ownPort)) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const std::shared_ptr<network::ProxyRelay> _relay;
    const std::shared_ptr<network::RelayPort> _ownPort;
    network::ProxySearch _search;
};
