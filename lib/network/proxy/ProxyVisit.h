#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "network/socket/AsyncTCPSocket.h"
#include "network/socket/SocketStream.h"

namespace network {

// A connection that has come through a door of the relay: from the question for a server to the end of the
// conversation with it.
class ProxyVisit final : public std::enable_shared_from_this<ProxyVisit> {
public:
    struct Rules {
        SocketServices services;
        // Of a visitor who may come in.
        std::string authorization;
        // Tells the visitor that a question is the relay's.
        std::string secret;
        Proxies proxies;
        std::shared_ptr<std::atomic<std::int64_t>> bytesToServers;
    };

    explicit ProxyVisit(const Rules& rules);

    boost::asio::ip::tcp::socket& socket() { return _visitor->socket(); }
    // Once the socket is connected.
    void start();

private:
    using Stream = std::shared_ptr<SocketStream>;
    using Buffer = std::array<char, 64 * 1024>;

    void listen();
    void examine(std::size_t headSize);
    void onConnected(ITCPSocket::ErrorCode code);
    void say(const std::string& status, void (ProxyVisit::*next)());
    void converse();
    void pass(const Stream& from, const Stream& to, Buffer& buffer);
    void onSilence(const Stream& from);
    void end();

    const Rules _rules;
    const Stream _visitor;
    const std::shared_ptr<AsyncTCPSocket> _server;
    std::string _text;
    Buffer _toServer;
    Buffer _toVisitor;
};

} // namespace network
