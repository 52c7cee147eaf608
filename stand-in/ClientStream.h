#pragma once

#include <poll.h>

#include <boost/asio/compose.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/beast/core/detect_ssl.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/ssl/ssl_stream.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <boost/beast/websocket/teardown.hpp>
#include <optional>

#include "Manners.h"

// The connection of a client, with TLS or without: HTTP and links run on it and needn't know.
class ClientStream {
public:
    using executor_type = beast::tcp_stream::executor_type;

    ClientStream(tcp::socket socket, Manners& manners) : _tcp(std::move(socket)), _manners(manners) {
        beast::error_code vanished;
        _tcp.socket().set_option(tcp::no_delay(true), vanished);
        const auto address = _tcp.socket().remote_endpoint(vanished);
        _client = address.address().to_string() + ":" + std::to_string(address.port());
    }

    // Its address and port.
    const std::string& client() const { return _client; }

    executor_type get_executor() { return _tcp.get_executor(); }

    // Takes up TLS when the client begins with it. `received` keeps what was read too far.
    void begin(net::ssl::context& context, beast::flat_buffer& received, Yield yield) {
        _tcp.expires_after(patience);
        if (!beast::async_detect_ssl(_tcp, received, yield)) return;
        _tls.emplace(_tcp, context);
        received.consume(_tls->async_handshake(net::ssl::stream_base::server, received.data(), yield));
    }
    bool isSecure() const { return _tls.has_value(); }

    // Whether it is silent when the service is.
    void setFollowsManners(bool follows) { _followsManners = follows; }
    // A link may be idle for as long as it likes.
    void becomeLink() {
        _tcp.expires_never();
        _isLink = true;
    }

    // The client has closed the connection, whether or not all that it sent was read.
    bool isAbandoned() {
        pollfd state{_tcp.socket().native_handle(), POLLRDHUP, 0};
        return ::poll(&state, 1, 0) > 0;
    }
    // Closes it in a way that lets the client read the last answer.
    void end(Yield yield) {
        _tcp.expires_after(std::chrono::seconds(5));
        beast::error_code ignored;
        auto token = yield[ignored];
        net::async_initiate<Yield, void(beast::error_code)>(
            [this](auto&& handler) {
                async_teardown(beast::role_type::server, *this, std::forward<decltype(handler)>(handler));
            },
            token);
    }
    // Without a goodbye.
    void cut() { _tcp.close(); }

    template <class Buffers, class Token>
    auto async_read_some(const Buffers& buffers, Token&& token) {
        expireLater();
        return net::async_initiate<Token, void(beast::error_code, std::size_t)>(
            [this](auto&& handler, const Buffers& room) {
                if (_tls) {
                    _tls->async_read_some(room, std::forward<decltype(handler)>(handler));
                } else {
                    _tcp.async_read_some(room, std::forward<decltype(handler)>(handler));
                }
            },
            token, buffers);
    }

    template <class Buffers, class Token>
    auto async_write_some(const Buffers& buffers, Token&& token) {
        return net::async_compose<Token, void(beast::error_code, std::size_t)>(
            [this, buffers, isSent = false](auto& self, beast::error_code error = {},
                                            std::size_t size = 0) mutable {
                if (isSent) return self.complete(error, size);
                if (_followsManners && _manners.isSilent())
                    return _manners.speaks().asyncWait(std::move(self));
                isSent = true;
                expireLater();
                const auto data = buffers; // `self` takes the other one along
                if (_tls) {
                    _tls->async_write_some(data, std::move(self));
                } else {
                    _tcp.async_write_some(data, std::move(self));
                }
            },
            token, _tcp);
    }

    // How links end; found by their library.
    template <class Handler>
    friend void async_teardown(beast::role_type role, ClientStream& stream, Handler&& handler) {
        using websocket::async_teardown;
        if (stream._tls) {
            async_teardown(role, *stream._tls, std::forward<Handler>(handler));
        } else {
            async_teardown(role, stream._tcp, std::forward<Handler>(handler));
        }
    }
    friend void beast_close_socket(ClientStream& stream) { stream.cut(); }

private:
    // For a client that neither sends nor takes anything.
    static constexpr std::chrono::minutes patience{5};

    void expireLater() {
        if (!_isLink) _tcp.expires_after(patience);
    }

    beast::tcp_stream _tcp;
    std::optional<beast::ssl_stream<beast::tcp_stream&>> _tls;
    std::string _client;
    Manners& _manners;
    bool _followsManners = false;
    bool _isLink = false;
};
