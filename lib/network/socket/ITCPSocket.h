#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "network/proxy/Proxy.h"
#include "text/NonInitializingBuffer.h"

namespace network {

using Bytes = core::NonInitializingBuffer<unsigned char>;

// A part of a buffer that several owners can share.
struct CBYTESubBuffer {
    std::uint32_t offset = 0;
    std::uint32_t length = 0;
    std::shared_ptr<Bytes> buffer;

    CBYTESubBuffer() = default;
    explicit CBYTESubBuffer(Bytes bytes)
        : length(static_cast<std::uint32_t>(bytes.size())),
          buffer(std::make_shared<Bytes>(std::move(bytes))) {}

    const unsigned char* data() const { return buffer ? buffer->data() + offset : nullptr; }
};

// A connection, with or without TLS and proxy. Everything happens on the main thread. Only one `Receive` at a
// time.
class ITCPSocket {
public:
    enum class ErrorCode {
        NoError = 0,
        HostLookupFailed = 1,
        TcpConnectFailed = 2,
        TlsHandshakeFailed = 3,
        // The proxy asks for a login, and has accepted none that is known.
        ProxyAuthRequired = 4,
        ProxyTunnelFailed = 5,
        WriteFailed = 6,
        ReadFailed = 7,
        // The socket was closed while the operation ran.
        ConnectionClosed = 9,
        NoNetwork = 10,
    };
    using Completion = std::function<void(ErrorCode)>;
    using SendCompletion = std::function<void(ErrorCode, std::size_t written)>;
    using ReceiveCompletion = std::function<void(ErrorCode, CBYTESubBuffer)>;

    virtual ~ITCPSocket() = default;

    // The longest time without progress, for connecting, the handshake, sending and receiving.
    virtual void SetTimeout(std::int64_t ms) = 0;
    // Takes effect with the next connection.
    virtual void SetKeepAlive(bool keepAlive) = 0;

    // Uses the first proxy that accepts the connection. Connects directly when the list is empty.
    virtual void Connect(const std::string& host, std::uint16_t port, bool useTLS, const Proxies& proxies,
                         Completion completion) = 0;
    // The completion may be empty.
    virtual void Close(Completion completion) = 0;

    // Sends the bytes after those that wait already. Bytes with priority go first. The default is with
    // priority.
    virtual void Send(CBYTESubBuffer bytes, SendCompletion completion) = 0;
    virtual void Send(CBYTESubBuffer bytes, bool hasPriority, SendCompletion completion) = 0;
    // Receives exactly so many bytes.
    virtual void Receive(std::uint32_t count, ReceiveCompletion completion) = 0;
};

const char* ToString(ITCPSocket::ErrorCode code);

} // namespace network
