#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "qt-platform/SslError.h"

// A WebSocket to a server. Set handlers, headers and ignored errors before you open it. It can be opened
// again after an end. Every handler is called as a task of the main thread, never from inside a call.
//
// Each call of open or close leads to one call of the disconnected handler. Each send gets one answer, in
// order, also without a connection. When a proxy asks for a login, the owner can open again at once.
class IWebSocket {
public:
    enum class Error : std::int32_t {
        UnknownSocketError = -1,
        ConnectionRefusedError,
        RemoteHostClosedError,
        HostNotFoundError,
        SocketAccessError,
        SocketResourceError,
        SocketTimeoutError,
        DatagramTooLargeError,
        NetworkError,
        AddressInUseError,
        SocketAddressNotAvailableError,
        UnsupportedSocketOperationError,
        UnfinishedSocketOperationError,
        ProxyAuthenticationRequiredError,
        SslHandshakeFailedError,
        ProxyConnectionRefusedError,
        ProxyConnectionClosedError,
        ProxyConnectionTimeoutError,
        ProxyNotFoundError,
        ProxyProtocolError,
        OperationError,
        SslInternalError,
        SslInvalidUserDataError,
        TemporaryError,
    };

    using BinaryMessageReceivedHandler = std::function<void(const std::vector<std::uint8_t>& message)>;
    using BinaryMessageSentHandler = std::function<void(bool complete)>;
    using TextMessageReceivedHandler = std::function<void(const std::string& message)>;
    using TextMessageSentHandler = std::function<void(bool complete)>;
    // Gets an HTTP proxy that other connections can use to reach the same server. Without a proxy, the host
    // is empty and the port is 0.
    using ConnectedHandler =
        std::function<void(const std::string& proxyHost, std::uint16_t proxyPort,
                           const std::wstring& proxyUser, const std::wstring& proxyPassword)>;
    using DisconnectedHandler = std::function<void()>;
    using ErrorHandler = std::function<void(Error error)>;
    using SslErrorsHandler = std::function<void(const std::vector<SslError::ErrorCode>& errors)>;
    using PongHandler =
        std::function<void(std::uint64_t elapsedMilliseconds, const std::vector<std::uint8_t>& payload)>;
    using ProxyAuthenticationRequiredHandler =
        std::function<void(const std::string& proxyHost, std::uint16_t proxyPort)>;

    virtual ~IWebSocket() = default;

    virtual void open(const std::string& url) = 0;
    virtual void close() = 0;
    virtual void setHeader(const std::string& name, const std::string& value) = 0;
    virtual void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                     const std::wstring& password) = 0;
    virtual void sendBinaryMessage(const std::vector<std::uint8_t>& message) = 0;
    virtual void sendTextMessage(const std::string& message) = 0;
    // The payload can have at most 125 bytes.
    virtual void ping(const std::vector<std::uint8_t>& payload) = 0;
    virtual void ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) = 0;

    // Handler calls that are already posted are dropped, too.
    virtual void resetHandlers() = 0;
    virtual void setBinaryMessageReceivedHandler(BinaryMessageReceivedHandler handler) = 0;
    virtual void setBinaryMessageSentHandler(BinaryMessageSentHandler handler) = 0;
    virtual void setTextMessageReceivedHandler(TextMessageReceivedHandler handler) = 0;
    virtual void setTextMessageSentHandler(TextMessageSentHandler handler) = 0;
    virtual void setConnectedHandler(ConnectedHandler handler) = 0;
    virtual void setDisconnectedHandler(DisconnectedHandler handler) = 0;
    virtual void setErrorHandler(ErrorHandler handler) = 0;
    virtual void setSslErrorsHandler(SslErrorsHandler handler) = 0;
    virtual void setPongHandler(PongHandler handler) = 0;
    virtual void setProxyAuthenticationRequiredHandler(ProxyAuthenticationRequiredHandler handler) = 0;
};

// The name of the value, or "Unknown" for any other number.
const char* toString(IWebSocket::Error error);
