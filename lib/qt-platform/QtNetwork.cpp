#include "qt-platform/QtNetwork.h"

#include <QNetworkProxy>

#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/HttpQuery.h"
#include "qt-platform/WebSocket.h"

QtNetwork::QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
                     common::credentialstorage::ICredentialStorage* credentialStorage)
    : _thread(thread),
      _scheduler(scheduler),
      _credentialStorage(credentialStorage),
      _httpQueryQueue(scheduler.createTaskQueue("QtCorePlatform::HttpQuery")) {}

QtNetwork::~QtNetwork() {
    _httpQueryQueue->finish([](bool&, std::uint32_t) {}, true);
}

void QtNetwork::shutdown(std::unique_ptr<QCoreApplication>& application) {
    for (auto* const access : {&_networkAccess, &_fileNetworkAccess}) {
        if (*access) (*access)->deleteLater();
        *access = nullptr;
    }
    MainThread::stop(_linkThread, application);
    MainThread::stop(_fileThread, application);
}

QtOwned<IHttpQuery> QtNetwork::createHttpQuery() {
    auto* const query = new HttpQuery(
        networkAccess(), [this]() -> NetworkAccess& { return fileNetworkAccess(); }, _httpQueryQueue);
    return {query, [query](IHttpQuery*) {
                query->detach();
                query->deleteLater();
            }};
}

QtOwned<IWebSocket> QtNetwork::createWebSocket() {
    auto* const socket = new WebSocket(started(_linkThread), proxyAuthenticator(),
                                       _scheduler.createTaskQueue("QtCorePlatform::WebSocket"));
    return {socket, [](IWebSocket* released) { delete released; }};
}

std::shared_ptr<IProxyAuthenticator> QtNetwork::getProxyAuthenticator() {
    return proxyAuthenticator();
}

void QtNetwork::setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) {
    _credentialsRequestHandler.set(std::move(handler));
}

const std::shared_ptr<ProxyAuthenticator>& QtNetwork::proxyAuthenticator() {
    if (!_proxyAuthenticator) {
        _proxyAuthenticator = std::make_shared<ProxyAuthenticator>(_credentialStorage);
        _proxyAuthenticator->updateHostInformation();
    }
    return _proxyAuthenticator;
}

NetworkAccess& QtNetwork::networkAccess() {
    if (!_networkAccess) _networkAccess = makeNetworkAccess(_thread);
    return *_networkAccess;
}

NetworkAccess& QtNetwork::fileNetworkAccess() {
    if (!_fileNetworkAccess) _fileNetworkAccess = makeNetworkAccess(started(_fileThread));
    return *_fileNetworkAccess;
}

QThread& QtNetwork::started(std::unique_ptr<MainThread>& thread) {
    if (!thread) {
        thread = std::make_unique<MainThread>();
        thread->start();
    }
    return *thread;
}

NetworkAccess* QtNetwork::makeNetworkAccess(QThread& thread) {
    proxyAuthenticator();
    return new NetworkAccess(thread, [this](const auto& proxy) { onProxyAuthenticationRequired(proxy); });
}

void QtNetwork::onProxyAuthenticationRequired(const QNetworkProxy& proxy) {
    if (!_credentialsRequestHandler) return qWarning("Cannot call the ui for proxy credentials");
    if (const auto asking = _proxyAuthenticator->startRequest(proxy))
        _credentialsRequestHandler(asking.name.toStdString() + " : " + std::to_string(asking.port));
}
