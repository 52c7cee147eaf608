#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "network/http/HTTPExchange.h"
#include "network/proxy/INetworkAuthentication.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// Connects a socket to another server through an HTTP proxy, and sends the proxy a login when it asks for
// one. When a proxy refuses, it tries the next one.
class ProxyTunnel final : public std::enable_shared_from_this<ProxyTunnel> {
public:
    // Connects to the host and port that are set in the socket.
    static void open(std::shared_ptr<AsyncTCPSocket> socket, Proxies proxies,
                     ITCPSocket::Completion completion);

private:
    using ErrorCode = ITCPSocket::ErrorCode;

    ProxyTunnel(std::shared_ptr<AsyncTCPSocket> socket, Proxies proxies, ITCPSocket::Completion completion);

    void connect();
    void fail(ErrorCode code);
    void ask();
    void askAnew();
    void onAnswer(HTTPExchange::Result answer);
    void tellHindrance(unsigned status) const;
    // Returns NoError when the next round can begin.
    ErrorCode authenticate(const IHTTPResponse& answer);

    common::Logger _logger{"AsyncTCPSocket"};
    const std::shared_ptr<AsyncTCPSocket> _socket;
    // The proxies that are left to try.
    Proxies _proxies;
    const ITCPSocket::Completion _completion;
    URL _target;
    Proxy _proxy;
    std::shared_ptr<ProxyAccount> _account;
    std::unique_ptr<INetworkAuthentication> _scheme;
    int _roundsLeft = 0;
    // The failure at the first proxy that answered.
    ErrorCode _failure = ErrorCode::NoError;
};

} // namespace network
