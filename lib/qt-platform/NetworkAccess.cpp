#include "qt-platform/NetworkAccess.h"

#include <utility>

#include <QAuthenticator>
#include <QNetworkProxy>

NetworkAccess::NetworkAccess(QThread& qtThread, ProxyHandler onProxyAuthenticationRequired)
    : _onProxyAuthenticationRequired(std::move(onProxyAuthenticationRequired)) {
    moveToThread(&qtThread);
}

QNetworkAccessManager& NetworkAccess::manager() {
    if (!_manager) {
        _manager = std::make_unique<QNetworkAccessManager>();
        connect(_manager.get(), &QNetworkAccessManager::proxyAuthenticationRequired, this,
                _onProxyAuthenticationRequired, Qt::DirectConnection);
    }
    return *_manager;
}
