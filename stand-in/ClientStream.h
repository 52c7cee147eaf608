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

#include "Behaviour.h"

// The connection of a client, with or without TLS. HTTP and links use it in the same way.
class ClientStream {
public:
    using executor_type = beast::tcp_stream::executor_type;

    ClientStream(tcp::socket socket, Behaviour& behaviour) : _tcp(std::move(socket)), _behaviour(behaviour) {
        beast::error_code vanished;
        _tcp.socket().set_option(tcp::no_delay(true), vanished);
        const auto address = _tcp.socket().remote_endpoint(vanished);
        _client = address.address().to_string() + ":" + std::to_string(address.port());
    }

    // The client's address and port.
    const std::string& client() const { return _client; }

    executor_type get_executor() { return _tcp.get_executor(); }

    // Starts TLS when the client asks for it. `received` gets the bytes that were read too early.
    void begin(net::ssl::context& context, beast::flat_buffer& received, Yield yield) {
        _tcp.expires_after(patience);
        if (!beast::async_detect_ssl(_tcp, received, yield)) return;
        _tls.emplace(_tcp, context);
        received.consume(_tls->async_handshake(net::ssl::stream_base::server, received.data(), yield));
    }
    bool isSecure() const { return _tls.has_value(); }

    // Whether the connection is silent when the servers play dead.
    void setFollowsBehaviour(bool follows) { _followsBehaviour = follows; }
    // A link can be idle without a time limit.
    void becomeLink() {
        _tcp.expires_never();
        _isLink = true;
    }

    // Whether the client has closed the connection, even if not all of its data was read.
    bool isAbandoned() {
        pollfd state{_tcp.socket().native_handle(), POLLRDHUP, 0};
        return ::poll(&state, 1, 0) > 0;
    }
    // Closes the connection so that the client can still read the last answer.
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
    // Closes the connection without a goodbye.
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
                if (_followsBehaviour && _behaviour.isSilent())
                    return _behaviour.speaks().asyncWait(std::move(self));
                isSent = true;
                expireLater();
                const auto data = buffers; // `self` moves the other copy
                if (_tls) {
                    _tls->async_write_some(data, std::move(self));
                } else {
                    _tcp.async_write_some(data, std::move(self));
                }
            },
            token, _tcp);
    }

    // The WebSocket library calls this to end a link.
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
    // The time after which a client that neither sends nor receives is dropped.
    static constexpr std::chrono::minutes patience{5};

    void expireLater() {
        if (!_isLink) _tcp.expires_after(patience);
    }

    beast::tcp_stream _tcp;
    std::optional<beast::ssl_stream<beast::tcp_stream&>> _tls;
    std::string _client;
    Behaviour& _behaviour;
    bool _followsBehaviour = false;
    bool _isLink = false;
};
