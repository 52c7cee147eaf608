#pragma once

#include <memory>

#include <QNetworkProxy>

#include "network/proxy/ProxyRelay.h"
#include "network/proxy/ProxySearch.h"

// As Qt wants it.
QNetworkProxy toQtProxy(const network::ProxyRelay& relay, std::uint16_t door);

// Has what Qt asks for go through the proxies that are set, if any, by way of the relay.
class RelayedProxies final : public QNetworkProxyFactory {
public:
    // With a door of its own, for a request that wants to know what has gone through it.
    explicit RelayedProxies(std::shared_ptr<network::ProxyRelay> relay,
                            std::shared_ptr<network::Door> ownDoor = nullptr)
        : _relay(std::move(relay)), _ownDoor(std::move(ownDoor)) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const std::shared_ptr<network::ProxyRelay> _relay;
    const std::shared_ptr<network::Door> _ownDoor;
    network::ProxySearch _search;
};
