#pragma once

#include "qt-platform/IQtNetworkPlugin.h"
#include "qt-platform/MainThread.h"
#include "qt-platform/ProxyAuthenticator.h"

namespace common {
class ITaskQueue;
class ITaskScheduler;
} // namespace common

// The network half of the Qt platform: what all queries and WebSockets of the process share. It is made when
// it is first needed.
class QtNetwork final : public IQtNetworkPlugin {
public:
    QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
              common::credentialstorage::ICredentialStorage* credentialStorage);
    ~QtNetwork() override;

    // Requests the end of what lives on the Qt thread, before that thread stops, and stops the others.
    void shutdown(std::unique_ptr<QCoreApplication>& application);

    QtOwned<IHttpQuery> createHttpQuery() override;
    QtOwned<IWebSocket> createWebSocket() override;
    std::shared_ptr<IProxyAuthenticator> getProxyAuthenticator() override;
    void setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) override;

private:
    const std::shared_ptr<ProxyAuthenticator>& proxyAuthenticator();
    std::shared_ptr<QThread> fileThread();
    static QThread& started(std::unique_ptr<MainThread>& thread);

    QThread& _thread;
    common::ITaskScheduler& _scheduler;
    common::credentialstorage::ICredentialStorage* const _credentialStorage;
    const std::shared_ptr<common::ITaskQueue> _httpQueryQueue;
    std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;

    // A network drive may hang while a file is read or written there. So each file has one to itself for as
    // long as it is on its way.
    struct FileThread {
        std::unique_ptr<MainThread> thread;
        std::weak_ptr<QThread> user;
    };
    std::vector<FileThread> _fileThreads;
    std::size_t _nextShared = 0;

    // Stands still while the main thread is behind with what the servers say.
    std::unique_ptr<MainThread> _linkThread;
};
