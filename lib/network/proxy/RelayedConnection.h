#pragma once

#include <array>
#include <memory>
#include <string>

#include "network/socket/AsyncTCPSocket.h"
#include "network/socket/SocketStream.h"

namespace network {

// A connection of a client to a port of the relay, from the client's request until both sides have ended.
class RelayedConnection final : public std::enable_shared_from_this<RelayedConnection> {
public:
    struct Rules {
        SocketServices services;
        // The header that the client must send.
        std::string authorization;
        // Marks the relay's own questions for a password, so that the client can tell them from a server's.
        std::string secret;
        Proxies proxies;
    };

    explicit RelayedConnection(const Rules& rules);

    boost::asio::ip::tcp::socket& socket() { return _client->socket(); }
    // Call this when the socket is connected.
    void start();

private:
    using Stream = std::shared_ptr<SocketStream>;
    using Buffer = std::array<char, 64 * 1024>;

    void readRequest();
    void openServer(std::size_t headSize);
    void onConnected(ITCPSocket::ErrorCode code);
    void answer(const std::string& status, void (RelayedConnection::*next)());
    void relay();
    void pass(const Stream& from, const Stream& to, Buffer& buffer);
    void onEnd(const Stream& from);
    void end();

    const Rules _rules;
    const Stream _client;
    const std::shared_ptr<AsyncTCPSocket> _server;
    std::string _text;
    Buffer _toServer;
    Buffer _toClient;
};

} // namespace network
