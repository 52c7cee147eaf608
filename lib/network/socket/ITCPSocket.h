#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "network/proxy/Proxy.h"
#include "text/NonInitializingBuffer.h"

namespace network {

using Bytes = core::NonInitializingBuffer<unsigned char>;

// Some of the bytes of a buffer that several may share.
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

// A connection, with TLS or without, perhaps through a proxy. Everything happens on the main thread, and
// completions come from its loop. One `Receive` at a time.
class ITCPSocket {
public:
    enum class ErrorCode {
        NoError = 0,
        HostLookupFailed = 1,
        TcpConnectFailed = 2,
        TlsHandshakeFailed = 3,
        // The proxy wants to know who it is, and there are no credentials that it takes.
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

    // How long connecting, the handshake, and a sending or receiving may go on without progress.
    virtual void SetTimeout(std::int64_t ms) = 0;
    // For the connection made next.
    virtual void SetKeepAlive(bool keepAlive) = 0;

    // Through the first of the proxies that lets it through. Without one, straight to the host.
    virtual void Connect(const std::string& host, std::uint16_t port, bool useTLS, const Proxies& proxies,
                         Completion completion) = 0;
    // The completion may be empty.
    virtual void Close(Completion completion) = 0;

    // Waits for its turn: first what has priority, each in its order. With priority unless told otherwise.
    virtual void Send(CBYTESubBuffer bytes, SendCompletion completion) = 0;
    virtual void Send(CBYTESubBuffer bytes, bool hasPriority, SendCompletion completion) = 0;
    // Exactly so many bytes.
    virtual void Receive(std::uint32_t count, ReceiveCompletion completion) = 0;
};

const char* ToString(ITCPSocket::ErrorCode code);

} // namespace network
