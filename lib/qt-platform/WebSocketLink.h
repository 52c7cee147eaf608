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
#include "network/proxy/ProxySearch.h"
#include "qt-platform/Backlog.h"
#include "qt-platform/IWebSocket.h"
#include "qt-platform/OwnerCalls.h"
#include "qt-platform/ProxyAuthenticator.h"

// One connection of a WebSocket, from its opening to its end. It is used from the main thread and works on
// the thread for links. It reads only as fast as the main thread deals with what comes, and so that thread
// may stand still: nothing else lives there.
class WebSocketLink final : public QObject {
public:
    // Hears from the link on the main thread, until it ends the link's calls.
    class Owner {
    public:
        // Through a door of the relay, or 0.
        virtual void onConnected(std::uint16_t door) = 0;
        // The last call, and the only one of its kind: the link never came about, was lost or was closed.
        virtual void onDisconnected() = 0;
        // Comes before the end that it brings.
        virtual void onError(IWebSocket::Error error) = 0;
        virtual void onSslErrors(const std::vector<SslError::ErrorCode>& errors) = 0;
        virtual void onProxyAuthenticationRequired(const std::string& host, std::uint16_t port) = 0;
        virtual void onBinaryMessage(const std::vector<std::uint8_t>& message) = 0;
        virtual void onTextMessage(const std::string& message) = 0;
        virtual void onPong(std::uint64_t elapsedMilliseconds, const std::vector<std::uint8_t>& payload) = 0;

    protected:
        ~Owner() = default;
    };
    // Called on the link's thread, with whether the whole message was taken.
    using Sent = std::function<void(bool complete)>;

    WebSocketLink(QThread& thread, Owner& owner, const std::shared_ptr<common::ITaskQueue>& queue,
                  std::shared_ptr<ProxyAuthenticator> proxyAuthenticator);
    ~WebSocketLink() override;

    // The owner lets go, and hears nothing more.
    void release();

    void open(const QNetworkRequest& request, const QList<QSslError::SslError>& ignoredSslErrors);
    void close();
    void sendBinaryMessage(const QByteArray& message, Sent sent);
    void sendTextMessage(const QString& message, Sent sent);
    void ping(const QByteArray& payload);

private:
    // All on the link's thread, like every member but the backlog.
    void internalOpen(const QNetworkRequest& request);
    void makeSocket();
    void internalClose();
    // Hands on what the other side has sent, once there is room for it.
    template <typename Call>
    void deliver(int size, Call call);
    void onWebSocketConnected();
    void onWebSocketError(QAbstractSocket::SocketError error);
    void onWebSocketSslErrors(const QList<QSslError>& errors);
    void onWebSocketProxyAuthenticationRequired(const QNetworkProxy&, const QAuthenticator* question);
    // Once Qt has said all that it has to say.
    void endSoon();
    void end();
    void handleError(QAbstractSocket::SocketError error);
    void report(const char* tag, std::map<std::string, common::metrics::MetricValue> values);
    network::INetworkConnectivity& way() const;
    bool isConnected() const;

    Owner& _owner;
    const OwnerCalls _calls;
    const std::shared_ptr<Backlog> _backlog = std::make_shared<Backlog>();
    const std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;
    common::Logger _logger{"WebSocket"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};

    // Made when it is opened: it takes its authorities with it.
    std::unique_ptr<QWebSocket> _socket;
    network::ProxySearch _search;
    bool _hasProxy = false;
    // Ends an opening or a closing that the other side does not answer.
    QTimer _limit{this};
    QList<QSslError::SslError> _ignoredSslErrors;
    QList<QSslError> _sslErrors;
    bool _wasConnected = false;
    bool _wasClosed = false;
    bool _isEnding = false;
    // What brings the end.
    std::optional<QAbstractSocket::SocketError> _error;
    QString _errorText;
};
