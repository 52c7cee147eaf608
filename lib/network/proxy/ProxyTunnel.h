#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "network/http/HTTPExchange.h"
#include "network/proxy/INetworkAuthentication.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// Has an HTTP proxy join a socket to another server, and answers when the proxy asks who wants that. Goes on
// to the next one when a proxy does not let the client through.
class ProxyTunnel final : public std::enable_shared_from_this<ProxyTunnel> {
public:
    // To the socket's host and port.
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
    // NoError when the next round can begin.
    ErrorCode authenticate(const IHTTPResponse& answer);

    common::Logger _logger{"AsyncTCPSocket"};
    const std::shared_ptr<AsyncTCPSocket> _socket;
    // That are left.
    Proxies _proxies;
    const ITCPSocket::Completion _completion;
    URL _target;
    Proxy _proxy;
    std::shared_ptr<ProxyAccount> _account;
    std::unique_ptr<INetworkAuthentication> _scheme;
    int _roundsLeft = 0;
    // Of the first proxy that was there.
    ErrorCode _failure = ErrorCode::NoError;
};

} // namespace network
