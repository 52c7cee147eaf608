#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include <QNetworkRequest>
#include <QObject>
#include <QSslError>
#include <QTimer>
#include <QWebSocket>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "qt-platform/Backlog.h"
#include "qt-platform/IWebSocket.h"
#include "qt-platform/OwnerCalls.h"
#include "qt-platform/ProxyAuthenticator.h"

// One connection of a WebSocket, from its opening to its end. The main thread uses it, and it works on the
// thread for links. It reads only as fast as the main thread handles the messages. The thread can block for
// that, so no other object lives there.
class WebSocketLink final : public QObject {
public:
    // Gets the link's events on the main thread, until the link is released.
    class Owner {
    public:
        // The relay's port that leads through the proxy, or 0 without a proxy.
        virtual void onConnected(std::uint16_t relayPort) = 0;
        // The last call, made once: the link has failed, was lost or was closed.
        virtual void onDisconnected() = 0;
        // Called before the end that follows from the error.
        virtual void onError(IWebSocket::Error error) = 0;
        virtual void onSslErrors(const std::vector<SslError::ErrorCode>& errors) = 0;
        virtual void onProxyAuthenticationRequired(const std::string& host, std::uint16_t port) = 0;
        virtual void onBinaryMessage(const std::vector<std::uint8_t>& message) = 0;
        virtual void onTextMessage(const std::string& message) = 0;
        virtual void onPong(std::uint64_t elapsedMilliseconds, const std::vector<std::uint8_t>& payload) = 0;

    protected:
        ~Owner() = default;
    };
    // Called on the link's thread. Tells whether the whole message was taken.
    using Sent = std::function<void(bool complete)>;

    WebSocketLink(QThread& thread, Owner& owner, const std::shared_ptr<common::ITaskQueue>& queue,
                  std::shared_ptr<ProxyAuthenticator> proxyAuthenticator);
    ~WebSocketLink() override;

    // Destroys the link. The owner gets no more calls.
    void release();

    void open(const QNetworkRequest& request, const QList<QSslError::SslError>& ignoredSslErrors);
    void close();
    void sendBinaryMessage(const QByteArray& message, Sent sent);
    void sendTextMessage(const QString& message, Sent sent);
    void ping(const QByteArray& payload);

private:
    // These run on the link's thread. All members but the backlog are used there.
    void internalOpen(const QNetworkRequest& request);
    void makeSocket();
    void internalClose();
    // Passes data of the server to the owner, when the backlog has room for it.
    template <typename Call>
    void deliver(int size, Call call);
    void onWebSocketConnected();
    void onWebSocketError(QAbstractSocket::SocketError error);
    void onWebSocketSslErrors(const QList<QSslError>& errors);
    void onWebSocketProxyAuthenticationRequired(const QNetworkProxy&, const QAuthenticator* question);
    // Ends the link after Qt has reported everything.
    void endSoon();
    void end();
    void handleError(QAbstractSocket::SocketError error);
    void report(const char* tag, std::map<std::string, common::metrics::MetricValue> values);
    network::INetworkConnectivity& connectivity() const;
    bool isConnected() const;

    Owner& _owner;
    const OwnerCalls _calls;
    const std::shared_ptr<Backlog> _backlog = std::make_shared<Backlog>();
    const std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;
    common::Logger _logger{"WebSocket"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};

    // Made when the link opens: it takes the trusted authorities of that moment.
    std::unique_ptr<QWebSocket> _socket;
    bool _hasProxy = false;
    // The time limit for opening and closing.
    QTimer _limit{this};
    QList<QSslError::SslError> _ignoredSslErrors;
    QList<QSslError> _sslErrors;
    bool _wasConnected = false;
    bool _wasClosed = false;
    bool _isEnding = false;
    // The error that ends the link.
    std::optional<QAbstractSocket::SocketError> _error;
    QString _errorText;
};
