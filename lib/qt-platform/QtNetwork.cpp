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
        networkAccess(), [this]() -> NetworkAccess& { return fileNetworkAccess(); }, proxyAuthenticator(),
        _httpQueryQueue);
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
    // What its connections have given to the proxy is each one's own.
    return new NetworkAccess(
        thread, [this, given = ProxyAuthenticator::Given()](const auto& proxy, auto* answer) mutable {
            onProxyAuthenticationRequired(proxy, answer, given);
        });
}

void QtNetwork::onProxyAuthenticationRequired(const QNetworkProxy& proxy, QAuthenticator* answer,
                                              ProxyAuthenticator::Given& given) {
    const bool canAsk = static_cast<bool>(_credentialsRequestHandler);
    if (_proxyAuthenticator->answerProxy(proxy, *answer, given, canAsk)) {
        _credentialsRequestHandler(proxy.hostName().toStdString() + " : " + std::to_string(proxy.port()));
    } else if (!canAsk && !_proxyAuthenticator->isRequestingCredentials()) {
        qWarning("Cannot call the ui for proxy credentials");
    }
}
