#include "qt-platform/NetworkAccess.h"

#include <utility>

#include <QAuthenticator>
#include <QNetworkProxy>

#include "qt-platform/MachineAuthorities.h"

NetworkAccess::NetworkAccess(QThread& thread, ProxyHandler onProxyAuthenticationRequired)
    : _onProxyAuthenticationRequired(std::move(onProxyAuthenticationRequired)) {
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
