#include "qt-platform/QtNetwork.h"

#include <algorithm>
#include <iterator>

#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/HttpQuery.h"
#include "qt-platform/WebSocket.h"

namespace {

// For each direction. Thousands of files may move at once.
constexpr std::size_t mostFileThreads = 32;

} // namespace

QtNetwork::QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
                     common::credentialstorage::ICredentialStorage* credentialStorage)
    : _thread(thread),
      _scheduler(scheduler),
      _credentialStorage(credentialStorage),
      _httpQueryQueue(scheduler.createTaskQueue("QtCorePlatform::HttpQuery")) {
    _uploadThreads->setMaxThreadCount(static_cast<int>(mostFileThreads));
}

QtNetwork::~QtNetwork() {
    _httpQueryQueue->finish([] {}, true);
}

void QtNetwork::shutdown(std::unique_ptr<QCoreApplication>& application) {
    _uploadThreads->clear();
    for (const auto& download : _downloadThreads) download.thread->requestStop();
    MainThread::stop(_linkThread, application);
    const QDeadlineTimer limit(MainThread::stopLimitMs);
    for (auto& download : _downloadThreads) MainThread::stop(download.thread, application, limit);
    if (_uploadThreads->waitForDone(static_cast<int>(limit.remainingTime()))) return;
    // A file can't be read. Its thread is left alone, as in MainThread::stop.
    static_cast<void>(_uploadThreads.release());
    static_cast<void>(application.release());
}

QtOwned<IHttpQuery> QtNetwork::createHttpQuery() {
    // An upload holds its query until it has ended.
    std::shared_ptr<HttpQuery> query(new HttpQuery(
                                         _thread, [this] { return downloadThread(); }, *_uploadThreads,
                                         proxyAuthenticator(), _httpQueryQueue),
                                     std::mem_fn(&QObject::deleteLater));
    return {query.get(), [query](IHttpQuery*) mutable { std::exchange(query, nullptr)->detach(); }};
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

std::shared_ptr<QThread> QtNetwork::downloadThread() {
    auto& threads = _downloadThreads;
    auto found = std::find_if(threads.begin(), threads.end(),
                              [](const auto& download) { return download.user.expired(); });
    if (found == threads.end()) {
        if (threads.size() < mostFileThreads) {
            DownloadThread download;
            started(download.thread);
            threads.push_back(std::move(download));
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
