#pragma once

#include <memory>

#include <QNetworkRequest>
#include <QSslError>

#include "qt-platform/IWebSocket.h"
#include "qt-platform/QtOwned.h"
#include "qt-platform/WebSocketLink.h"

// The main thread's part of a WebSocket. The owner gets exactly one end for each opening and each closing,
// and one answer for each message.
class WebSocket final : public IWebSocket, private WebSocketLink::Owner {
public:
    WebSocket(QThread& thread, std::shared_ptr<ProxyAuthenticator> proxyAuthenticator,
              std::unique_ptr<common::ITaskQueue> queue);
    ~WebSocket() override;

    // IWebSocket
    void open(const std::string& url) override;
    void close() override;
    void setHeader(const std::string& name, const std::string& value) override;
    void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                             const std::wstring& password) override;
    void sendBinaryMessage(const std::vector<std::uint8_t>& message) override;
    void sendTextMessage(const std::string& message) override;
    void ping(const std::vector<std::uint8_t>& payload) override;
    void ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) override;
    void resetHandlers() override;
    void setBinaryMessageReceivedHandler(BinaryMessageReceivedHandler handler) override;
    void setBinaryMessageSentHandler(BinaryMessageSentHandler handler) override;
    void setTextMessageReceivedHandler(TextMessageReceivedHandler handler) override;
    void setTextMessageSentHandler(TextMessageSentHandler handler) override;
    void setConnectedHandler(ConnectedHandler handler) override;
    void setDisconnectedHandler(DisconnectedHandler handler) override;
    void setErrorHandler(ErrorHandler handler) override;
    void setSslErrorsHandler(SslErrorsHandler handler) override;
    void setPongHandler(PongHandler handler) override;
    void setProxyAuthenticationRequiredHandler(ProxyAuthenticationRequiredHandler handler) override;

private:
    struct Handlers {
        BinaryMessageReceivedHandler binaryMessageReceived;
        BinaryMessageSentHandler binaryMessageSent;
        TextMessageReceivedHandler textMessageReceived;
        TextMessageSentHandler textMessageSent;
        ConnectedHandler connected;
        DisconnectedHandler disconnected;
        ErrorHandler error;
        SslErrorsHandler sslErrors;
        PongHandler pong;
        ProxyAuthenticationRequiredHandler proxyAuthenticationRequired;
    };

    // WebSocketLink::Owner
    void onConnected(std::uint16_t relayPort) override;
    void onDisconnected() override;
    void onError(Error error) override;
    void onSslErrors(const std::vector<SslError::ErrorCode>& errors) override;
    void onProxyAuthenticationRequired(const std::string& host, std::uint16_t port) override;
    void onBinaryMessage(const std::vector<std::uint8_t>& message) override;
    void onTextMessage(const std::string& message) override;
    void onPong(std::uint64_t elapsedMilliseconds, const std::vector<std::uint8_t>& payload) override;

    template <typename Handler, typename... Arguments>
    void call(Handler Handlers::*handler, const Arguments&... arguments);
    template <typename Handler>
    WebSocketLink::Sent answerTo(Handler Handlers::*handler);

    QThread& _thread;
    const std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;
    const std::shared_ptr<common::ITaskQueue> _queue;
    // For calls that must arrive even when their link has been replaced.
    const OwnerCalls _calls{_queue};

    QNetworkRequest _request;
    QList<QSslError::SslError> _ignoredSslErrors;
    std::shared_ptr<Handlers> _handlers = std::make_shared<Handlers>();
    // While this is not 0, handler calls are dropped: they were posted before the handlers were reset.
    int _resets = 0;

    // Exists from an opening until its end has been reported.
    QtOwned<WebSocketLink> _link;
    // The proxy has refused the link. Its end may still follow, but the owner can open again before that.
    bool _isTurnedAway = false;
};
