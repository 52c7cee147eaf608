#include "connection/WebSocketConnection.h"

#include <utility>

#include "common/AllowedHosts.h"
#include "common/logging/Masking.h"
#include "qt-platform/IQtNetworkPlugin.h"

namespace common {
namespace {

constexpr std::size_t longMessage = 1024;
// After this time, optional messages are sent even when the server has not answered the ping.
constexpr auto longestAnswer = std::chrono::seconds(15);

// Errors that another attempt will hardly cure. All others are normal in a network.
bool isFatal(IWebSocket::Error error) {
    switch (error) {
        case IWebSocket::Error::UnknownSocketError:
        case IWebSocket::Error::SocketAccessError:
        case IWebSocket::Error::SocketResourceError:
        case IWebSocket::Error::SocketTimeoutError:
        case IWebSocket::Error::DatagramTooLargeError:
        case IWebSocket::Error::AddressInUseError:
        case IWebSocket::Error::SocketAddressNotAvailableError:
        case IWebSocket::Error::UnsupportedSocketOperationError:
        case IWebSocket::Error::SslHandshakeFailedError:
        case IWebSocket::Error::ProxyProtocolError:
        case IWebSocket::Error::OperationError:
        case IWebSocket::Error::SslInternalError:
        case IWebSocket::Error::SslInvalidUserDataError:
        case IWebSocket::Error::TemporaryError:
            return true;
        default:
            return false;
    }
}

} // namespace

WebSocketConnection::WebSocketConnection(IQtNetworkPlugin& platform, std::unique_ptr<ILogger> logger)
    : _logger(std::move(logger)),
      _way(platform.getProxyAuthenticator()->connectivity()),
      _socket(platform.createWebSocket()) {
    _socket->setConnectedHandler([this](const std::string& proxyHost, std::uint16_t proxyPort,
                                        const std::wstring& proxyUser, const std::wstring& proxyPassword) {
        if (hasDelegate()) delegate()->onConnected(proxyHost, proxyPort, proxyUser, proxyPassword);
    });
    _socket->setPongHandler([this](std::uint64_t, const Bytes&) { _asked.reset(); });
    _socket->setDisconnectedHandler([this] {
        _asked.reset();
        if (hasDelegate()) delegate()->onDisconnected(_disconnectReason);
    });
    _socket->setBinaryMessageReceivedHandler([this](const Bytes& message) {
        if (hasDelegate()) delegate()->onMessage(message);
    });
    _socket->setTextMessageReceivedHandler([this](const std::string& message) {
        if (hasDelegate()) delegate()->onMessage({message.begin(), message.end()});
    });
    _socket->setProxyAuthenticationRequiredHandler([this](const std::string& host, std::uint16_t port) {
        if (hasDelegate()) delegate()->onProxyAuthenticationRequired(host + ":" + std::to_string(port));
    });
    _socket->setErrorHandler([this](IWebSocket::Error error) { onError(error); });
    _socket->setBinaryMessageSentHandler([this](bool complete) { onSent(complete); });
}

WebSocketConnection::~WebSocketConnection() = default;

void WebSocketConnection::setHeader(const std::string& name, const std::string& value) {
    _socket->setHeader(name, value);
}

void WebSocketConnection::setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                              const std::wstring& password) {
    _socket->setProxyCredentials(proxy, user, password);
}

void WebSocketConnection::connect(const std::string& url) {
    if (isAgentAddress(url)) return _socket->open(url);
    _logger->error("The address does not belong to the service and stays closed: '%s'", maskUrl(url).c_str());
    if (hasDelegate()) delegate()->onDisconnected(_disconnectReason);
}

void WebSocketConnection::disconnect() {
    _socket->close();
}

bool WebSocketConnection::wasRefused() const {
    return _way->GetHindrance() == network::Hindrance::Blocked;
}

void WebSocketConnection::sendMessage(const Bytes& message, Completion completion) {
    _completions.push_back(std::move(completion));
    _socket->sendBinaryMessage(message);
    if (message.size() < longMessage) return;
    // The server answers the ping after it has received everything sent before.
    _asked = std::chrono::steady_clock::now();
    _socket->ping({});
}

bool WebSocketConnection::isBehind() const {
    return _asked && std::chrono::steady_clock::now() - *_asked < longestAnswer;
}

void WebSocketConnection::onSent(bool complete) {
    if (_completions.empty()) return;
    const auto completion = std::move(_completions.front());
    _completions.pop_front();
    if (completion) completion(complete);
}

// The disconnection that follows does the rest.
void WebSocketConnection::onError(IWebSocket::Error error) {
    if (isFatal(error)) _logger->error("Fatal connection error occured: %s", toString(error));
}

} // namespace common
