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

// One connection from its start to its end, with TLS or without. Everything that it does has to make progress
// in time. Otherwise the connection is over, and what waits for it fails with "timed out".
//
// One reading and one writing at a time. The memory for them belongs to the caller until they are done.
class SocketStream final : public std::enable_shared_from_this<SocketStream> {
public:
    using Error = boost::system::error_code;
    using Done = std::function<void(const Error&, std::size_t)>;
    using Endpoint = boost::asio::ip::tcp::endpoint;

    SocketStream(boost::asio::io_context& loop, std::chrono::milliseconds limit);
    ~SocketStream();

    boost::asio::ip::tcp::socket& socket() { return _socket; }
    void connect(const Endpoint& endpoint, Done done);
    void startTLS(boost::asio::ssl::context& context, const std::string& host, Done done);
    bool isSecure() const { return _tls != nullptr; }
    // After a handshake that has failed.
    Hindrance handshakeHindrance() const;

    // At least one byte.
    void readSome(void* data, std::size_t size, Done done);
    // The same, however long it takes until one comes.
    void awaitSome(void* data, std::size_t size, Done done);
    // Gives back what was read too far. The next reading gets it first.
    void unread(std::string bytes) { _unread = std::move(bytes); }
    // All of them.
    void write(const void* data, std::size_t size, Done done);

    // Ends at once what is under way. A TLS connection that is still in order says goodbye first; a server
    // that does not answer that is not waited for long.
    void close(std::function<void()> done);
    // Without a goodbye.
    void cut();

private:
    struct TLS;
    struct Writing {
        const char* data;
        std::size_t size;
        std::size_t written;
        Done done;
    };

    // Has the connection end when that takes longer, and keeps it alive until then.
    Done inTime(boost::asio::steady_timer& timer, std::chrono::milliseconds limit, Done done);
    Error reason(const Error& error) const;
    void read(void* data, std::size_t size, Done done);
    void writeRest(const std::shared_ptr<Writing>& writing);

    const std::chrono::milliseconds _limit;
    boost::asio::ip::tcp::socket _socket;
    // Both never come while nothing is under way.
    boost::asio::steady_timer _readLimit;
    boost::asio::steady_timer _writeLimit;
    std::unique_ptr<TLS> _tls;
    std::string _unread;
    bool _isWriting = false;
    bool _isLate = false;
    bool _isClosed = false;
};

// As a log line tells it.
std::string ErrorReason(const boost::system::error_code& error);

} // namespace network
