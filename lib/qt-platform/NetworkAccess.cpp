/*
 * Makes the network access manager of one thread on first use and returns the same one afterwards.
 * The object itself moves to that thread when it is constructed.
 */
#include "qt-platform/NetworkAccess.h"

#include <utility>

#include <QAuthenticator>
#include <QNetworkProxy>

#include "qt-platform/MachineAuthorities.h"
#include "qt-platform/RelayedProxies.h"

NetworkAccess::NetworkAccess(QThread& thread, std::shared_ptr<network::INetworkConnectivity> connectivity,
                             std::weak_ptr<network::ProxyRelay> relay,
                             ProxyHandler onProxyAuthenticationRequired)
    : _connectivity(std::move(connectivity)),
      _relay(std::move(relay)),
      _onProxyAuthenticationRequired(std::move(onProxyAuthenticationRequired)) {
    moveToThread(&thread);
}

ServerAccessManager& NetworkAccess::manager() {
    if (!_manager) {
        // Must come before the manager, whose sockets use the default authorities.
        trustMachineAuthorities();
        _manager = std::make_unique<ServerAccessManager>();
        // The manager takes ownership of the factory.
        _manager->setProxyFactory(new OwnDoor(_relay, _passage));
        // The direct connection runs the handler within the signal, before the manager goes on.
        connect(_manager.get(), &QNetworkAccessManager::proxyAuthenticationRequired, this,
                _onProxyAuthenticationRequired, Qt::DirectConnection);
    }
    return *_manager;
}
