/*
 * Runs the steps of one connection on a Boost.Asio socket, directly or through a TLS layer on top
 * of it. Connecting, the handshake, timed reads, writes and the goodbye pass their handler through
 * inTime(), which starts a timer and wraps the handler. An expired timer cuts the socket, which
 * makes the pending step fail, and reason() turns that failure into "timed out". Connecting,
 * writing and closing share one timer, the handshake and reading the other, so a read and a write
 * can run side by side.
 */
#include "network/socket/SocketStream.h"

#include <openssl/err.h>

#include <algorithm>

#include <boost/asio/post.hpp>
#include <boost/asio/ssl/stream.hpp>

#include "network/socket/CertificateVerifier.h"

namespace network {
namespace {

using Clock = std::chrono::steady_clock;
namespace asio = boost::asio;

constexpr auto goodbyeLimit = std::chrono::seconds(1);
constexpr auto never = Clock::time_point::max();

} // namespace

// Refers to the socket and does not own it. The stream therefore declares _socket before _tls, so
// that this layer is destroyed first.
struct SocketStream::TLS : asio::ssl::stream<asio::ip::tcp::socket&> {
    using stream::stream;
    // True from a successful handshake until close() starts the goodbye. Only then is there a
    // session to end.
    bool isOpen = false;
};

SocketStream::SocketStream(asio::io_context& loop, std::chrono::milliseconds limit)
    : _limit(limit), _socket(loop), _readLimit(loop, never), _writeLimit(loop, never) {}

// Defined here because the unique_ptr needs the complete TLS type to delete it.
SocketStream::~SocketStream() = default;

// When the handler runs, the timer may already have a new time, or none.
SocketStream::Done SocketStream::inTime(asio::steady_timer& timer, std::chrono::milliseconds limit,
                                        Done done) {
    timer.expires_after(limit);
    // A new expiry cancels this wait, but the handler still runs. It therefore ignores the error
    // and compares the expiry with the clock. The weak pointer lets the stream go while a wait is
    // left over.
    timer.async_wait([weak = weak_from_this(), &timer](const Error&) {
        const auto self = weak.lock();
        if (!self || timer.expiry() > Clock::now()) return;
        self->_isLate = true;
        self->cut();
    });
    // The strong pointer also keeps the timer valid, which is a member of the stream. The time is
    // reset before the caller's handler runs, because that handler may start the next operation on
    // the same timer.
    return [self = shared_from_this(), &timer, done = std::move(done)](const Error& error, std::size_t size) {
        timer.expires_at(never);
        done(self->reason(error), size);
    };
}

// After cut() or close(), the next step can fail with any error. Callers get the real reason.
SocketStream::Error SocketStream::reason(const Error& error) const {
    // Lateness wins even over success, since the socket is already cut. After close(), only a
    // failure is replaced: a step that had succeeded still reports success.
    if (_isLate) return asio::error::timed_out;
    return error && _isClosed ? asio::error::operation_aborted : error;
}

void SocketStream::connect(const Endpoint& endpoint, Done done) {
    _socket.async_connect(endpoint, [done = inTime(_writeLimit, _limit, std::move(done))](
                                        const Error& error) { done(error, 0); });
}

void SocketStream::startTLS(asio::ssl::context& context, const std::string& host, Done done) {
    // Bytes from before the handshake are not part of the secured connection.
    _unread.clear();
    _tls = std::make_unique<TLS>(_socket, context);
    _tls->set_verify_callback(CertificateVerifier(host));
    // TLS sends only names to the server, not IP addresses.
    Error isName;
    asio::ip::make_address(host, isName);
    if (isName) SSL_set_tlsext_host_name(_tls->native_handle(), host.c_str());
    _tls->async_handshake(
        asio::ssl::stream_base::client,
        [self = shared_from_this(), done = inTime(_readLimit, _limit, std::move(done))](const Error& error) {
            self->_tls->isOpen = !error;
            done(error, 0);
        });
}

// Call this only after startTLS() has failed, as it needs the TLS layer. A timeout is checked
// first, because the certificate result says nothing about it.
Hindrance SocketStream::handshakeHindrance() const {
    if (_isLate) return Hindrance::Servers;
    switch (SSL_get_verify_result(_tls->native_handle())) {
        // OpenSSL also gives this result when no certificate has arrived.
        case X509_V_OK:
            // The other side does not speak TLS.
            return Hindrance::SignInPage;
        case X509_V_ERR_CERT_NOT_YET_VALID:
        case X509_V_ERR_CERT_HAS_EXPIRED:
            return Hindrance::Clock;
        default:
            return Hindrance::Certificate;
    }
}

void SocketStream::readSome(void* data, std::size_t size, Done done) {
    read(data, size, inTime(_readLimit, _limit, std::move(done)));
}

// Without a timer, only data, an error, cut() or close() ends this read.
void SocketStream::awaitSome(void* data, std::size_t size, Done done) {
    read(data, size,
         [self = shared_from_this(), done = std::move(done)](const Error& error, std::size_t read) {
             done(self->reason(error), read);
         });
}

void SocketStream::read(void* data, std::size_t size, Done done) {
    // Bytes that were put back are served before the socket is asked. With 10 such bytes and room
    // for 4, the caller gets 4, and 6 stay for the next read. The handler is posted, so it never
    // runs inside the call.
    if (!_unread.empty()) {
        const auto count = std::min(size, _unread.size());
        _unread.copy(static_cast<char*>(data), count);
        _unread.erase(0, count);
        return asio::post(_socket.get_executor(), [done = std::move(done), count] { done({}, count); });
    }
    const asio::mutable_buffer buffer(data, size);
    if (_tls) {
        _tls->async_read_some(buffer, std::move(done));
    } else {
        _socket.async_read_some(buffer, std::move(done));
    }
}

void SocketStream::write(const void* data, std::size_t size, Done done) {
    _isWriting = true;
    writeRest(std::make_shared<Writing>(Writing{static_cast<const char*>(data), size, 0, std::move(done)}));
}

void SocketStream::writeRest(const std::shared_ptr<Writing>& writing) {
    // The limit starts anew with each part, so a long write fails only when it stands still. If 60
    // of 100 bytes are taken, the next call offers the other 40. The wrapper from inTime() keeps
    // this object alive for the plain "this".
    auto next = inTime(_writeLimit, _limit, [this, writing](const Error& error, std::size_t size) {
        writing->written += size;
        if (!error && writing->written < writing->size) return writeRest(writing);
        // Cleared before the handler runs, since the handler may start the next write.
        _isWriting = false;
        writing->done(error, writing->written);
    });
    const asio::const_buffer rest(writing->data + writing->written, writing->size - writing->written);
    if (_tls) {
        _tls->async_write_some(rest, std::move(next));
    } else {
        _socket.async_write_some(rest, std::move(next));
    }
}

void SocketStream::close(std::function<void()> done) {
    // A goodbye is itself a TLS write, so it must not overlap one that is still running. In that
    // case the connection is just cut.
    const bool saysGoodbye = _tls && _tls->isOpen && !_isWriting && !_isLate;
    if (!saysGoodbye) {
        cut();
        return done();
    }
    // A second close() during the goodbye finds this false and cuts at once.
    _tls->isOpen = false;
    _isClosed = true;
    Error ignored;
    // Ends a pending read. As _isClosed is already set, its caller gets "operation aborted".
    _socket.cancel(ignored);
    auto end = inTime(_writeLimit, goodbyeLimit, [this, done = std::move(done)](const Error&, std::size_t) {
        cut();
        done();
    });
    _tls->async_shutdown([end = std::move(end)](const Error& error) { end(error, 0); });
}

void SocketStream::cut() {
    _isClosed = true;
    Error ignored;
    _socket.shutdown(asio::ip::tcp::socket::shutdown_both, ignored);
    _socket.close(ignored);
}

std::string ErrorReason(const boost::system::error_code& error) {
    const auto text = error.message();
    if (error.category() != asio::error::get_ssl_category())
        return text + " [" + std::to_string(error.value()) + ']';
    // A code with the highest bit set is negative as an int. Going through unsigned keeps its 32
    // bits and prevents a sign extension where long has 64 bits.
    const unsigned long code = static_cast<unsigned>(error.value());
    char name[256];
    ERR_error_string_n(code, name, sizeof(name));
    return text + ": " + name + " [" + std::to_string(ERR_GET_LIB(code)) + ", " +
           std::to_string(ERR_GET_REASON(code)) + ']';
}

} // namespace network
