#pragma once

#include <QThreadPool>

#include "qt-platform/IQtNetworkPlugin.h"
#include "qt-platform/MainThread.h"
#include "qt-platform/ProxyAuthenticator.h"

namespace common {
class ITaskQueue;
class ITaskScheduler;
} // namespace common

// The network part of the Qt platform, shared by all queries and WebSockets of the process. It is made at its
// first use.
class QtNetwork final : public IQtNetworkPlugin {
public:
    QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
              common::credentialstorage::ICredentialStorage* credentialStorage);
    ~QtNetwork() override;

    // Ends everything that lives on the Qt thread, before that thread stops. Also stops the other threads.
    void shutdown(std::unique_ptr<QCoreApplication>& application);

    QtOwned<IHttpQuery> createHttpQuery() override;
    QtOwned<IWebSocket> createWebSocket() override;
    std::shared_ptr<IProxyAuthenticator> getProxyAuthenticator() override;
    void setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) override;

private:
    const std::shared_ptr<ProxyAuthenticator>& proxyAuthenticator();
    std::shared_ptr<QThread> downloadThread();
    static QThread& started(std::unique_ptr<MainThread>& thread);

    QThread& _thread;
    common::ITaskScheduler& _scheduler;
    common::credentialstorage::ICredentialStorage* const _credentialStorage;
    const std::shared_ptr<common::ITaskQueue> _httpQueryQueue;
    std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;

    // Each transfer of a file has a thread of its own, since a network drive may hang while a file is read or
    // written.
    struct DownloadThread {
        std::unique_ptr<MainThread> thread;
        std::weak_ptr<QThread> user;
    };
    std::vector<DownloadThread> _downloadThreads;
    std::size_t _nextShared = 0;
    // An upload keeps its thread busy until it ends. The next ones wait for the first thread that is free.
    std::unique_ptr<QThreadPool> _uploadThreads = std::make_unique<QThreadPool>();

    // This thread blocks while the main thread is behind with messages of the servers.
    std::unique_ptr<MainThread> _linkThread;
};
