#include "qt-platform/IWebSocket.h"

#include "text/NameOf.h"

#include <iterator>

const char* toString(IWebSocket::Error error) {
    // In the order of the values, from 0 on.
    static constexpr const char* names[] = {
        "ConnectionRefusedError",
        "RemoteHostClosedError",
        "HostNotFoundError",
        "SocketAccessError",
        "SocketResourceError",
        "SocketTimeoutError",
        "DatagramTooLargeError",
        "NetworkError",
        "AddressInUseError",
        "SocketAddressNotAvailableError",
        "UnsupportedSocketOperationError",
        "UnfinishedSocketOperationError",
        "ProxyAuthenticationRequiredError",
        "SslHandshakeFailedError",
        "ProxyConnectionRefusedError",
        "ProxyConnectionClosedError",
        "ProxyConnectionTimeoutError",
        "ProxyNotFoundError",
        "ProxyProtocolError",
        "OperationError",
        "SslInternalError",
        "SslInvalidUserDataError",
        "TemporaryError",
    };
    static_assert(std::size(names) == static_cast<std::size_t>(IWebSocket::Error::TemporaryError) + 1);

    if (error == IWebSocket::Error::UnknownSocketError) return "UnknownSocketError";
    return text::nameOf(error, names);
}
