#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "network/http/HTTPExchange.h"
#include "network/proxy/INetworkAuthentication.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// Has an HTTP proxy join a socket to another server, and answers when the proxy asks who wants that.
class ProxyTunnel final : public std::enable_shared_from_this<ProxyTunnel> {
public:
    // To the socket's host and port.
    static void open(std::shared_ptr<AsyncTCPSocket> socket, const std::string& proxyHost,
                     std::uint16_t proxyPort, ITCPSocket::Completion completion);

private:
    using ErrorCode = ITCPSocket::ErrorCode;

    ProxyTunnel(std::shared_ptr<AsyncTCPSocket> socket, std::string proxyHost, std::uint16_t proxyPort,
                ITCPSocket::Completion completion);

    void tryWithoutProxy();
    void connectToProxy();
    void fail(ErrorCode code);
    void ask();
    void onAnswer(HTTPExchange::Result answer);
    void tellHindrance(unsigned status) const;
    // NoError when the next round can begin.
    ErrorCode authenticate(const IHTTPResponse& answer);

    common::Logger _logger{"AsyncTCPSocket"};
    const std::shared_ptr<AsyncTCPSocket> _socket;
    const std::string _proxyHost;
    const std::uint16_t _proxyPort;
    const ITCPSocket::Completion _completion;
    URL _target;
    const std::shared_ptr<ProxyAccount> _account;
    std::unique_ptr<INetworkAuthentication> _scheme;
    int _roundsLeft;
};

} // namespace network
