#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/steady_timer.hpp>

#include "network/Hindrance.h"

namespace boost::asio::ssl {
class context;
}

namespace network {

// One connection from its start to its end, with or without TLS. When an operation makes no progress in time,
// the connection is cut and the operation fails with "timed out".
//
// One read and one write at a time. The caller keeps their memory until they are done.
class SocketStream final : public std::enable_shared_from_this<SocketStream> {
public:
    using Error = boost::system::error_code;
    using Done = std::function<void(const Error&, std::size_t)>;
    using Endpoint = boost::asio::ip::tcp::endpoint;

    SocketStream(boost::asio::io_context& loop, std::chrono::milliseconds limit);
    ~SocketStream();

    boost::asio::ip::tcp::socket& socket() { return _socket; }
    void setLimit(std::chrono::milliseconds limit) { _limit = limit; }
    void connect(const Endpoint& endpoint, Done done);
    void startTLS(boost::asio::ssl::context& context, const std::string& host, Done done);
    bool isSecure() const { return _tls != nullptr; }
    // The reason of a failed handshake.
    Hindrance handshakeHindrance() const;

    // Reads at least one byte.
    void readSome(void* data, std::size_t size, Done done);
    // Reads at least one byte, without a time limit.
    void awaitSome(void* data, std::size_t size, Done done);
    // Puts back bytes that were read too early. The next read gets them first.
    void unread(std::string bytes) { _unread = std::move(bytes); }
    // Writes all bytes.
    void write(const void* data, std::size_t size, Done done);

    // Ends all operations at once. A working TLS connection sends a goodbye first, and waits one second at
    // most for the answer.
    void close(std::function<void()> done);
    // Closes without a goodbye.
    void cut();

private:
    struct TLS;
    struct Writing {
        const char* data;
        std::size_t size;
        std::size_t written;
        Done done;
    };

    // Cuts the connection when the operation takes longer than the limit. Keeps this object alive until then.
    Done inTime(boost::asio::steady_timer& timer, std::chrono::milliseconds limit, Done done);
    Error reason(const Error& error) const;
    void read(void* data, std::size_t size, Done done);
    void writeRest(const std::shared_ptr<Writing>& writing);

    std::chrono::milliseconds _limit;
    boost::asio::ip::tcp::socket _socket;
    // Set to "never" while no operation runs.
    boost::asio::steady_timer _readLimit;
    boost::asio::steady_timer _writeLimit;
    std::unique_ptr<TLS> _tls;
    std::string _unread;
    bool _isWriting = false;
    bool _isLate = false;
    bool _isClosed = false;
};

// The error as a text for the log.
std::string ErrorReason(const boost::system::error_code& error);

} // namespace network
