#pragma once

#include <functional>
#include <memory>

#include <QNetworkAccessManager>

// The network access manager of all queries on one thread. It is made there when the first of them needs it:
// parts of it stay on the thread that makes it, wherever it is moved.
class NetworkAccess final : public QObject {
public:
    using ProxyHandler = std::function<void(const QNetworkProxy&, QAuthenticator*)>;

    // The proxy waits for the answer.
    NetworkAccess(QThread& thread, ProxyHandler onProxyAuthenticationRequired);

    // For that thread only.
    QNetworkAccessManager& manager();

private:
    const ProxyHandler _onProxyAuthenticationRequired;
    std::unique_ptr<QNetworkAccessManager> _manager;
};
