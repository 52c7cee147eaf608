#include "qt-platform/QtNetwork.h"

#include <QAuthenticator>
#include <QNetworkProxy>

#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/HttpQuery.h"
#include "qt-platform/WebSocket.h"
#include "text/Text.h"

QtNetwork::QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
                     common::credentialstorage::ICredentialStorage* credentialStorage)
    : _thread(thread),
      _scheduler(scheduler),
      _credentialStorage(credentialStorage),
      _httpQueryQueue(scheduler.createTaskQueue("QtCorePlatform::HttpQuery")) {}

QtNetwork::~QtNetwork() {
    _httpQueryQueue->finish([](bool&, std::uint32_t) {}, true);
}

void QtNetwork::shutdown() {
    if (_networkAccess) _networkAccess->deleteLater();
    _networkAccess = nullptr;
}

QtOwned<IHttpQuery> QtNetwork::createHttpQuery() {
    auto* const query = new HttpQuery(networkAccess(), proxyAuthenticator(), _httpQueryQueue);
    return {query, [query](IHttpQuery*) {
                query->detach();
                query->deleteLater();
            }};
}

QtOwned<IWebSocket> QtNetwork::createWebSocket() {
    auto* const socket =
        new WebSocket(_thread, proxyAuthenticator(), _scheduler.createTaskQueue("QtCorePlatform::WebSocket"));
    return {socket, [](IWebSocket* released) { delete released; }};
}

std::shared_ptr<IProxyAuthenticator> QtNetwork::getProxyAuthenticator() {
    return proxyAuthenticator();
}

void QtNetwork::setProxyCredentialsAcceptedHandler(ProxyCredentialsAcceptedHandler handler) {
    proxyAuthenticator()->setAcceptedHandler(
        [handler = std::move(handler)](const std::string& host, std::uint16_t port, const std::wstring& user,
                                       const std::wstring& password) {
            if (handler) handler(host, port, text::toUtf8(user), text::toUtf8(password));
        });
}

void QtNetwork::setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) {
    _credentialsRequestHandler.set(std::move(handler));
}

const std::shared_ptr<ProxyAuthenticator>& QtNetwork::proxyAuthenticator() {
    if (!_proxyAuthenticator) {
        _proxyAuthenticator = std::make_shared<ProxyAuthenticator>(
            _credentialStorage, _scheduler.createTaskQueue("QtCorePlatform::ProxyAuthenticator"));
        _proxyAuthenticator->updateHostInformation();
        _proxyAuthenticator->loadStoredCredentials();
    }
    return _proxyAuthenticator;
}

NetworkAccess& QtNetwork::networkAccess() {
    if (!_networkAccess) {
        proxyAuthenticator();
        _networkAccess = new NetworkAccess(_thread, [this](const auto& proxy, auto* answer) {
            onProxyAuthenticationRequired(proxy, answer);
        });
    }
    return *_networkAccess;
}

void QtNetwork::onProxyAuthenticationRequired(const QNetworkProxy& proxy, QAuthenticator* answer) {
    const bool canAsk = static_cast<bool>(_credentialsRequestHandler);
    if (_proxyAuthenticator->answerProxy(proxy, *answer, _givenCredentials, canAsk)) {
        _credentialsRequestHandler(proxy.hostName().toStdString() + " : " + std::to_string(proxy.port()));
    } else if (!canAsk && !_proxyAuthenticator->isRequestingCredentials()) {
        qWarning("Cannot call the ui for proxy credentials");
    }
}
