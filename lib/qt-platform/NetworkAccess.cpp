#include "qt-platform/NetworkAccess.h"

#include <utility>

#include <QAuthenticator>
#include <QNetworkProxy>

#include "qt-platform/MachineAuthorities.h"

NetworkAccess::NetworkAccess(QThread& thread, std::shared_ptr<network::INetworkConnectivity> connectivity,
                             ProxyHandler onProxyAuthenticationRequired)
    : _connectivity(std::move(connectivity)),
      _onProxyAuthenticationRequired(std::move(onProxyAuthenticationRequired)) {
    moveToThread(&thread);
}

ServerAccessManager& NetworkAccess::manager() {
    if (!_manager) {
        trustMachineAuthorities();
        _manager = std::make_unique<ServerAccessManager>();
        connect(_manager.get(), &QNetworkAccessManager::proxyAuthenticationRequired, this,
                _onProxyAuthenticationRequired, Qt::DirectConnection);
    }
    return *_manager;
}
