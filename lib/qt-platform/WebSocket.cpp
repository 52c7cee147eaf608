#include "qt-platform/WebSocket.h"

#include <utility>

#include <boost/assert.hpp>

#include <QLoggingCategory>

#include "network/proxy/ProxyRelay.h"
#include "qt-platform/QtAddress.h"
#include "qt-platform/QtSslErrors.h"
#include "text/Text.h"

namespace {

Q_LOGGING_CATEGORY(category, "WebSocket")

QByteArray toBytes(const std::vector<std::uint8_t>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size())};
}

} // namespace

WebSocket::WebSocket(QThread& thread, std::shared_ptr<ProxyAuthenticator> proxyAuthenticator,
                     std::unique_ptr<common::ITaskQueue> queue)
    : _thread(thread), _proxyAuthenticator(std::move(proxyAuthenticator)), _queue(std::move(queue)) {}

WebSocket::~WebSocket() {
    _calls.end();
    _link.reset();
    _queue->finish([] {}, true);
    qCDebug(category, "destroyed");
}

void WebSocket::open(const std::string& url) {
    if (_link && !_isTurnedAway) {
        qCWarning(category, "Trying to open a socket which is already in use.");
        return;
    }
    _request.setUrl(toWebSocketUrl(url));
    _isTurnedAway = false;
    _link = {new WebSocketLink(_thread, *this, _queue, _proxyAuthenticator),
             [](WebSocketLink* link) { link->release(); }};
    _link->open(_request, _ignoredSslErrors);
}

void WebSocket::close() {
    if (_link) return _link->close();
    if (!_handlers->disconnected) qCCritical(category, "disconnected handler is not set up correctly");
    _calls.push([this] { call(&Handlers::disconnected); });
}

void WebSocket::setHeader(const std::string& name, const std::string& value) {
    _request.setRawHeader(QByteArray::fromStdString(name), QByteArray::fromStdString(value));
}

void WebSocket::setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                    const std::wstring& password) {
    qCDebug(category, "proxy credentials updated");
    _proxyAuthenticator->setCredentials(proxy, user, password);
}

void WebSocket::sendBinaryMessage(const std::vector<std::uint8_t>& message) {
    const auto sent = answerTo(&Handlers::binaryMessageSent);
    _link ? _link->sendBinaryMessage(toBytes(message), sent) : sent(false);
}

void WebSocket::sendTextMessage(const std::string& message) {
    const auto sent = answerTo(&Handlers::textMessageSent);
    _link ? _link->sendTextMessage(QString::fromStdString(message), sent) : sent(false);
}

void WebSocket::ping(const std::vector<std::uint8_t>& payload) {
    // Qt would cut a longer payload.
    BOOST_ASSERT_MSG(payload.size() <= 125, "Cannot handle payload bigger than 125");
    if (_link) _link->ping(toBytes(payload));
}

void WebSocket::ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) {
    _ignoredSslErrors = toQSslErrors(errors);
}

void WebSocket::resetHandlers() {
    _handlers = std::make_shared<Handlers>();
    ++_resets;
    _calls.push([this] { --_resets; });
}

void WebSocket::setBinaryMessageReceivedHandler(BinaryMessageReceivedHandler handler) {
    _handlers->binaryMessageReceived = std::move(handler);
}
void WebSocket::setBinaryMessageSentHandler(BinaryMessageSentHandler handler) {
    _handlers->binaryMessageSent = std::move(handler);
}
void WebSocket::setTextMessageReceivedHandler(TextMessageReceivedHandler handler) {
    _handlers->textMessageReceived = std::move(handler);
}
void WebSocket::setTextMessageSentHandler(TextMessageSentHandler handler) {
    _handlers->textMessageSent = std::move(handler);
}
void WebSocket::setConnectedHandler(ConnectedHandler handler) {
    _handlers->connected = std::move(handler);
}
void WebSocket::setDisconnectedHandler(DisconnectedHandler handler) {
    _handlers->disconnected = std::move(handler);
}
void WebSocket::setErrorHandler(ErrorHandler handler) {
    _handlers->error = std::move(handler);
}
void WebSocket::setSslErrorsHandler(SslErrorsHandler handler) {
    _handlers->sslErrors = std::move(handler);
}
void WebSocket::setPongHandler(PongHandler handler) {
    _handlers->pong = std::move(handler);
}
void WebSocket::setProxyAuthenticationRequiredHandler(ProxyAuthenticationRequiredHandler handler) {
    _handlers->proxyAuthenticationRequired = std::move(handler);
}

// The owner gets the relay's port and login, so that other connections can use the same proxy. The proxy's
// own password stays in the relay.
void WebSocket::onConnected(std::uint16_t relayPort) {
    if (relayPort) {
        qCInfo(category, "Calling ConnectedHandler with proxy information");
        const auto& [user, password] = _proxyAuthenticator->relay()->login();
        call(&Handlers::connected, std::string(network::ProxyRelay::host), relayPort, text::toWide(user),
             text::toWide(password));
    } else {
        qCInfo(category, "Calling ConnectedHandler without proxy information");
        call(&Handlers::connected, std::string(), std::uint16_t{0}, std::wstring(), std::wstring());
    }
    qCDebug(category, "ConnectedHandler returned");
}

void WebSocket::onDisconnected() {
    // Reset this first: the owner may open again at once.
    _link.reset();
    _isTurnedAway = false;
    call(&Handlers::disconnected);
    qCDebug(category, "DisconnectedHandler returned");
}

void WebSocket::onError(Error error) {
    call(&Handlers::error, error);
    qCDebug(category, "ErrorHandler returned");
}

void WebSocket::onSslErrors(const std::vector<SslError::ErrorCode>& errors) {
    call(&Handlers::sslErrors, errors);
}

void WebSocket::onProxyAuthenticationRequired(const std::string& host, std::uint16_t port) {
    _isTurnedAway = true;
    call(&Handlers::proxyAuthenticationRequired, host, port);
}

void WebSocket::onBinaryMessage(const std::vector<std::uint8_t>& message) {
    call(&Handlers::binaryMessageReceived, message);
}

void WebSocket::onTextMessage(const std::string& message) {
    call(&Handlers::textMessageReceived, message);
}

void WebSocket::onPong(std::uint64_t elapsedMilliseconds, const std::vector<std::uint8_t>& payload) {
    call(&Handlers::pong, elapsedMilliseconds, payload);
}

template <typename Handler, typename... Arguments>
void WebSocket::call(Handler Handlers::*handler, const Arguments&... arguments) {
    // The owner may destroy the socket or its handlers during the call.
    const auto handlers = _handlers;
    if (_resets == 0 && *handlers.*handler) (*handlers.*handler)(arguments...);
}

template <typename Handler>
WebSocketLink::Sent WebSocket::answerTo(Handler Handlers::*handler) {
    return [this, calls = _calls, handler](bool complete) {
        calls.push([this, handler, complete] { call(handler, complete); });
    };
}
