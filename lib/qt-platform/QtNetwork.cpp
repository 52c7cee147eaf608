#include "qt-platform/QtNetwork.h"

#include <algorithm>
#include <iterator>

#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/HttpQuery.h"
#include "qt-platform/WebSocket.h"

namespace {

// When thousands of files are sent at once, they share so many threads.
constexpr std::size_t mostFileThreads = 32;

} // namespace

QtNetwork::QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
                     common::credentialstorage::ICredentialStorage* credentialStorage)
    : _thread(thread),
      _scheduler(scheduler),
      _credentialStorage(credentialStorage),
      _httpQueryQueue(scheduler.createTaskQueue("QtCorePlatform::HttpQuery")) {}

QtNetwork::~QtNetwork() {
    _httpQueryQueue->finish([] {}, true);
}

void QtNetwork::shutdown(std::unique_ptr<QCoreApplication>& application) {
    const auto files = {&_uploadThreads, &_downloadThreads};
    for (const auto* const threads : files)
        for (const auto& file : *threads) file.thread->requestStop();
    MainThread::stop(_linkThread, application);
    const QDeadlineTimer limit(MainThread::stopLimitMs);
    for (auto* const threads : files)
        for (auto& file : *threads) MainThread::stop(file.thread, application, limit);
}

QtOwned<IHttpQuery> QtNetwork::createHttpQuery() {
    auto* const query = new HttpQuery(
        _thread, [this](bool isUpload) { return fileThread(isUpload); }, proxyAuthenticator(),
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

void QtNetwork::setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) {
    proxyAuthenticator()->setRequestHandler(std::move(handler));
}

const std::shared_ptr<ProxyAuthenticator>& QtNetwork::proxyAuthenticator() {
    if (!_proxyAuthenticator) _proxyAuthenticator = std::make_shared<ProxyAuthenticator>(_credentialStorage);
    return _proxyAuthenticator;
}

std::shared_ptr<QThread> QtNetwork::fileThread(bool isUpload) {
    auto& threads = isUpload ? _uploadThreads : _downloadThreads;
    auto found =
        std::find_if(threads.begin(), threads.end(), [](const auto& file) { return file.user.expired(); });
    if (found == threads.end()) {
        if (threads.size() < mostFileThreads) {
            FileThread file;
            started(file.thread);
            threads.push_back(std::move(file));
            found = std::prev(threads.end());
        } else {
            found = threads.begin() + static_cast<std::ptrdiff_t>(_nextShared++ % mostFileThreads);
        }
    }
    auto user = found->user.lock();
    // The pointer owns nothing. It only marks the thread as used.
    if (!user) user = {std::make_shared<char>(), found->thread.get()};
    found->user = user;
    return user;
}

QThread& QtNetwork::started(std::unique_ptr<MainThread>& thread) {
    if (!thread) {
        thread = std::make_unique<MainThread>();
        thread->start();
    }
    return *thread;
}
