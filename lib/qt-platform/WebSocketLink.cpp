#include "qt-platform/WebSocketLink.h"

#include <algorithm>
#include <cstdint>
#include <sstream>
#include <utility>

#include <QAuthenticator>
#include <QCoreApplication>
#include <QNetworkProxy>
#include <QRegularExpression>

#include "common/logging/Masking.h"
#include "network/proxy/INetworkConnectivity.h"
#include "qt-platform/MachineAuthorities.h"
#include "qt-platform/Posting.h"
#include "qt-platform/QtHindrance.h"
#include "qt-platform/QtSslErrors.h"
#include "qt-platform/RelayedProxies.h"

using network::Hindrance;

namespace {

Q_LOGGING_CATEGORY(category, "WebSocket")

// After this time, a new connection may get through where the first one hangs.
constexpr int openingLimitMs = 20'000;
constexpr int closingLimitMs = 5'000;

std::string shownUrl(const QUrl& url) {
    return common::maskUrl(url.toString(QUrl::FullyEncoded).toStdString());
}

// The HTTP status of an answer that refuses the WebSocket, or 0. Qt tells it only in the error's text.
unsigned statusIn(const QString& error) {
    static const QRegularExpression status("status code: (\\d+)");
    return status.match(error).captured(1).toUInt();
}

IWebSocket::Error toError(QAbstractSocket::SocketError error) {
    const bool isKnown =
        error >= QAbstractSocket::ConnectionRefusedError && error <= QAbstractSocket::TemporaryError;
    return isKnown ? static_cast<IWebSocket::Error>(error) : IWebSocket::Error::UnknownSocketError;
}

} // namespace

WebSocketLink::WebSocketLink(QThread& thread, Owner& owner, const std::shared_ptr<common::ITaskQueue>& queue,
                             std::shared_ptr<ProxyAuthenticator> proxyAuthenticator)
    : _owner(owner), _calls(queue), _proxyAuthenticator(std::move(proxyAuthenticator)) {
    _limit.setSingleShot(true);
    connect(&_limit, &QTimer::timeout, this, [this] {
        if (!_wasClosed) return onWebSocketError(QAbstractSocket::SocketTimeoutError);
        endSoon();
    });
    moveToThread(&thread);
}

WebSocketLink::~WebSocketLink() {
    if (_socket) _socket->disconnect(this);
}

void WebSocketLink::release() {
    _calls.end();
    _backlog->end();
    deleteLater();
}

void WebSocketLink::open(const QNetworkRequest& request, const QList<QSslError::SslError>& ignoredSslErrors) {
    post(this, category(), "internalOpen", [this, request, ignoredSslErrors] {
        _ignoredSslErrors = ignoredSslErrors;
        internalOpen(request);
    });
}

void WebSocketLink::close() {
    _backlog->end();
    post(this, category(), "internalClose", [this] { internalClose(); });
}

void WebSocketLink::sendBinaryMessage(const QByteArray& message, Sent sent) {
    post(this, category(), "internalSendBinaryMessage", [this, message, sent = std::move(sent)] {
        const auto size = isConnected() ? _socket->sendBinaryMessage(message) : -1;
        if (size != message.size())
            qCWarning(category, "failed to send the whole binary message, only %lld of %d Byte(s)",
                      std::max<long long>(size, 0), message.size());
        sent(size == message.size());
    });
}

void WebSocketLink::sendTextMessage(const QString& message, Sent sent) {
    post(this, category(), "internalSendTextMessage", [this, message, sent = std::move(sent)] {
        const auto expected = message.toUtf8().size();
        const auto size = isConnected() ? _socket->sendTextMessage(message) : -1;
        if (size != expected)
            qCWarning(category, "failed to send the whole text message, only %lld of %d Byte(s)",
                      std::max<long long>(size, 0), expected);
        sent(size == expected);
    });
}

void WebSocketLink::ping(const QByteArray& payload) {
    post(this, category(), "internalPing", [this, payload] {
        qCDebug(category, "pinging with payload of %d Byte(s)", payload.size());
        if (isConnected()) _socket->ping(payload);
    });
}

void WebSocketLink::makeSocket() {
    trustMachineAuthorities();
    _socket = std::make_unique<QWebSocket>();
    connect(_socket.get(), &QWebSocket::connected, this, &WebSocketLink::onWebSocketConnected);
    connect(_socket.get(), &QWebSocket::disconnected, this, &WebSocketLink::endSoon);
    connect(_socket.get(), qOverload<QAbstractSocket::SocketError>(&QWebSocket::error), this,
            &WebSocketLink::onWebSocketError);
    connect(_socket.get(), &QWebSocket::sslErrors, this, &WebSocketLink::onWebSocketSslErrors);
    connect(_socket.get(), &QWebSocket::proxyAuthenticationRequired, this,
            &WebSocketLink::onWebSocketProxyAuthenticationRequired);
    connect(_socket.get(), &QWebSocket::binaryMessageReceived, this, [this](const QByteArray& message) {
        deliver(message.size(), [this, bytes = std::vector<std::uint8_t>(message.begin(), message.end())] {
            _owner.onBinaryMessage(bytes);
        });
    });
    connect(_socket.get(), &QWebSocket::textMessageReceived, this, [this](const QString& message) {
        deliver(message.size(), [this, text = message.toStdString()] { _owner.onTextMessage(text); });
    });
    connect(_socket.get(), &QWebSocket::pong, this, [this](quint64 elapsed, const QByteArray& payload) {
        deliver(payload.size(),
                [this, elapsed, bytes = std::vector<std::uint8_t>(payload.begin(), payload.end())] {
                    _owner.onPong(elapsed, bytes);
                });
    });
}

template <typename Call>
void WebSocketLink::deliver(int size, Call call) {
    auto place = _backlog->enter(static_cast<std::size_t>(size));
    while (!place && !_backlog->hasEnded()) {
        // Handle the calls of the main thread meanwhile. One of them may close the link.
        QCoreApplication::sendPostedEvents(this, QEvent::MetaCall);
        place = _backlog->enter(static_cast<std::size_t>(size));
    }
    if (place) _calls.push([place = std::move(place), call = std::move(call)] { call(); });
}

void WebSocketLink::internalOpen(const QNetworkRequest& request) {
    qCDebug(category, "opening with URL: %s", shownUrl(request.url()).c_str());
    connectivity().SetHindrance(Hindrance::None);
    makeSocket();
    const auto proxies = connectivity().FindProxy(request.url().toEncoded().toStdString());
    _hasProxy = !proxies.empty();
    auto& relay = *_proxyAuthenticator->relay();
    _socket->setProxy(toQtProxy(relay, relay.portTo(proxies)));
    _limit.start(openingLimitMs);
    _socket->open(request);
}

void WebSocketLink::internalClose() {
    qCDebug(category, "closing");
    _wasClosed = true;
    if (!isConnected()) return endSoon();
    _limit.start(closingLimitMs);
    _socket->close();
}

void WebSocketLink::onWebSocketConnected() {
    _limit.stop();
    _wasConnected = true;
    connectivity().SetHindrance(Hindrance::None);
    // The proxy let the link through, so an open question for a password is obsolete.
    _proxyAuthenticator->requestCancelled();
    report("websocket-connected", {{"url", shownUrl(_socket->requestUrl())}});
    qCDebug(category, "Connected with the following (raw) headers:");
    for (const auto& name : _socket->request().rawHeaderList())
        qCDebug(category, "    Name: %s", name.constData());
    _calls.push([this, relayPort = _hasProxy ? _socket->proxy().port() : std::uint16_t{0}] {
        _owner.onConnected(relayPort);
    });
}

// Qt can report one failure several times: once for each line of an answer that refuses the WebSocket.
void WebSocketLink::onWebSocketError(QAbstractSocket::SocketError error) {
    if (!_error || _error == QAbstractSocket::RemoteHostClosedError) {
        _error = error;
        _errorText = _socket->errorString();
    }
    endSoon();
}

void WebSocketLink::onWebSocketSslErrors(const QList<QSslError>& errors) {
    _sslErrors = errors;
    const auto matched = matchIgnoredSslErrors(errors, _ignoredSslErrors, category());
    if (!matched.isEmpty()) return _socket->ignoreSslErrors(matched);
    // The owner is only informed. The handshake fails in any case.
    _calls.push([this, codes = fromQSslErrors(errors)] { _owner.onSslErrors(codes); });
}

void WebSocketLink::onWebSocketProxyAuthenticationRequired(const QNetworkProxy&,
                                                           const QAuthenticator* question) {
    const auto asking = _proxyAuthenticator->startRequest(
        _proxyAuthenticator->relay()->askingProxy(question->realm().toStdString()));
    if (asking.host.empty()) return;
    _calls.push([this, asking] { _owner.onProxyAuthenticationRequired(asking.host, asking.port); });
}

void WebSocketLink::endSoon() {
    if (!std::exchange(_isEnding, true)) post(this, category(), "end", [this] { end(); });
}

void WebSocketLink::end() {
    _limit.stop();
    if (_socket) {
        _socket->disconnect(this);
        // After a refused upgrade, Qt would wait for ever.
        if (_socket->state() != QAbstractSocket::UnconnectedState) _socket->abort();
    }
    if (_wasConnected) {
        // The link worked, so a hindrance that a file transfer has reported is not the link's.
        connectivity().SetHindrance(Hindrance::None);
    } else if (!_wasClosed) {
        const auto status = statusIn(_errorText);
        connectivity().SetHindrance(status
                                        ? network::toHindrance(status)
                                        : findHindrance(_error.value_or(QAbstractSocket::UnknownSocketError),
                                                        _sslErrors, connectivity().GetHindrance()));
    }
    if (_error) handleError(*_error);
    if (_wasConnected || !_wasClosed) {
        const auto error = toError(_error.value_or(QAbstractSocket::UnknownSocketError));
        report("websocket-disconnected",
               {{"error", toString(error)}, {"errorstring", _errorText.toStdString()}});
    }
    _calls.push([this] { _owner.onDisconnected(); });
}

void WebSocketLink::handleError(QAbstractSocket::SocketError error) {
    // The owner learns of these two by other calls.
    if (error == QAbstractSocket::RemoteHostClosedError ||
        error == QAbstractSocket::ProxyAuthenticationRequiredError) {
        return;
    }
    qCCritical(category) << "socket error:" << error;
    _calls.push([this, error] { _owner.onError(toError(error)); });
}

// The object's address in the report tells which end belongs to which connection.
void WebSocketLink::report(const char* tag, std::map<std::string, common::metrics::MetricValue> values) {
    std::ostringstream object;
    object << "0x" << std::uppercase << std::hex << reinterpret_cast<std::uintptr_t>(this);
    values["object"] = object.str();
    values["proxy"] = _hasProxy ? 1 : 0;
    _metrics.report({tag, std::move(values)});
}

network::INetworkConnectivity& WebSocketLink::connectivity() const {
    return *_proxyAuthenticator->connectivity();
}

bool WebSocketLink::isConnected() const {
    return _socket && _socket->state() == QAbstractSocket::ConnectedState;
}
