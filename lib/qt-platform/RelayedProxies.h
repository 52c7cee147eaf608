#pragma once

#include <memory>

#include <QNetworkProxy>

#include "network/proxy/ProxySearch.h"

namespace network {
struct Passage;
class ProxyRelay;
} // namespace network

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

// Has one network access go where all of Qt goes, but through a door of its own.
class OwnDoor final : public QNetworkProxyFactory {
public:
    OwnDoor(std::weak_ptr<network::ProxyRelay> relay, std::shared_ptr<network::Passage> passage)
        : _relay(std::move(relay)), _passage(std::move(passage)) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const std::weak_ptr<network::ProxyRelay> _relay;
    const std::shared_ptr<network::Passage> _passage;
};
