#include "qt-platform/QtNetwork.h"

QtNetwork::QtNetwork(QThread&, common::ITaskScheduler&, common::credentialstorage::ICredentialStorage*) {}

void QtNetwork::shutdown() {}

QtOwned<IHttpQuery> QtNetwork::createHttpQuery() {
    return nullptr;
}
QtOwned<IWebSocket> QtNetwork::createWebSocket() {
    return nullptr;
}
std::shared_ptr<IProxyAuthenticator> QtNetwork::getProxyAuthenticator() {
    return nullptr;
}
void QtNetwork::setProxyCredentialsAcceptedHandler(ProxyCredentialsAcceptedHandler) {}
void QtNetwork::setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler) {}
