#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "network/proxy/Passage.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/socket/AsyncTCPSocket.h"
#include "network/socket/SocketStream.h"

namespace network {

// A connection that has come through a door of the relay: from the question for a server to the end of the
// conversation with it.
class ProxyVisit final : public std::enable_shared_from_this<ProxyVisit> {
public:
    ProxyVisit(const SocketServices& services, std::string authorization, ProxyAddress proxy,
               std::shared_ptr<Passage> passage);

    boost::asio::ip::tcp::socket& socket() { return _visitor->socket(); }
    // Once the socket is connected.
    void start();
    // Ends it when it has not said who it is.
    void dismissStranger() {
        if (!_isKnown) end();
    }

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

    const SocketServices _services;
    const std::string _authorization;
    const ProxyAddress _proxy;
    const std::shared_ptr<Passage> _passage;
    const Stream _visitor;
    const std::shared_ptr<AsyncTCPSocket> _server;
    std::string _text;
    bool _isKnown = false;
    Buffer _toServer;
    Buffer _toVisitor;
};

} // namespace network
