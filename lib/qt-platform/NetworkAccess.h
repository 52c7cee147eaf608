#pragma once

#include <functional>
#include <memory>

#include <QNetworkAccessManager>

// The process's one network access manager. It is made on the Qt thread when the first query needs it: parts
// of it stay on the thread that makes it, wherever it is moved.
class NetworkAccess final : public QObject {
public:
    using ProxyHandler = std::function<void(const QNetworkProxy&, QAuthenticator*)>;

    // The proxy waits for the answer.
    NetworkAccess(QThread& qtThread, ProxyHandler onProxyAuthenticationRequired);

    // For the Qt thread only.
    QNetworkAccessManager& manager();

private:
    const ProxyHandler _onProxyAuthenticationRequired;
    std::unique_ptr<QNetworkAccessManager> _manager;
};
