#pragma once

#include <cstdint>

#include <QNetworkProxy>
#include <QString>

// The address of an HTTP proxy. It is usable when both parts are known.
struct ProxyHost {
    QString name;
    std::uint16_t port = 0;

    explicit operator bool() const { return !name.isEmpty() && port != 0; }
    bool operator==(const ProxyHost& other) const { return name == other.name && port == other.port; }
};

// Looks for the proxy where the process, the computer and its user may have set one. Each time anew: a laptop
// changes networks.
QNetworkProxy findProxy(const QNetworkProxyQuery& query);
// For the servers.
ProxyHost findProxy();
