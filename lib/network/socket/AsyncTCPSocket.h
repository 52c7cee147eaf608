#pragma once

#include <chrono>
#include <deque>
#include <memory>

#include <boost/asio/ip/tcp.hpp>
#include <boost/signals2/connection.hpp>

#include "common/logging/Logger.h"
#include "network/socket/Connector.h"
#include "network/socket/ITCPSocket.h"

namespace network {

class AsyncService;
class AsyncSSLContext;
class INetworkConnectivity;
class SocketStream;

// What all sockets of a factory share.
struct SocketServices {
    std::shared_ptr<AsyncService> loop;
    std::shared_ptr<AsyncSSLContext> tls;
    std::shared_ptr<INetworkConnectivity> connectivity;
};

class AsyncTCPSocket final : public ITCPSocket, public std::enable_shared_from_this<AsyncTCPSocket> {
public:
    static std::shared_ptr<AsyncTCPSocket> create(const SocketServices& services);
    ~AsyncTCPSocket() override;

    // ITCPSocket
    void SetTimeout(std::int64_t ms) override { _limit = std::chrono::milliseconds(ms); }
    void SetKeepAlive(bool keepAlive) override { _keepAlive = keepAlive; }
    void Connect(const std::string& host, std::uint16_t port, bool useTLS, const Proxies& proxies,
                 Completion completion) override;
    void Close(Completion completion) override;
    void Send(CBYTESubBuffer bytes, SendCompletion completion) override;
    void Send(CBYTESubBuffer bytes, bool hasPriority, SendCompletion completion) override;
    void Receive(std::uint32_t count, ReceiveCompletion completion) override;

    // Like Receive, but without a time limit for the first byte.
    void Await(std::uint32_t count, ReceiveCompletion completion);

    const SocketServices& services() const { return _services; }
    // The server of the last connection.
    const std::string& host() const { return _host; }
    std::uint16_t port() const { return _port; }
    // The latest proxy that asked for a login.
    const std::string& askingProxy() const { return _askingProxy; }
    // The connection's stream, for an HTTP exchange. Null while there is no connection. Only one of them, the
    // exchange or this socket, may use it at a time.
    std::shared_ptr<SocketStream> stream() const { return _isConnected ? _stream : nullptr; }

    // The steps of connecting, also used by the proxy tunnel.
    using Opened = std::function<void(ErrorCode, std::size_t place)>;
    void open(std::vector<Place> places, Opened opened);
    void setAskingProxy(const std::string& name) { _askingProxy = name; }
    void secure(const std::string& host, Completion completion);

private:
    struct Sending {
        CBYTESubBuffer bytes;
        SendCompletion completion;
        bool hasPriority;
    };
    using Sendings = std::deque<Sending>;
    struct Receiving;

    explicit AsyncTCPSocket(const SocketServices& services);

    bool isOffline() const;
    void tellHindrance(ErrorCode code, bool hasProxy) const;
    ErrorCode explain(const boost::system::error_code& error, const char* operation, ErrorCode code);
    void sendNext(const std::shared_ptr<Sendings>& sendings);
    void failSendings(Sendings& sendings, const boost::system::error_code& error, std::size_t written);
    void receive(std::uint32_t count, bool isPatient, ReceiveCompletion completion);
    void receiveMore(const std::shared_ptr<Receiving>& receiving, bool isPatient);

    common::Logger _logger{"AsyncTCPSocket"};
    const SocketServices _services;
    boost::signals2::scoped_connection _closeSignal;
    std::chrono::milliseconds _limit = std::chrono::seconds(15);
    bool _keepAlive = false;

    std::string _host;
    std::uint16_t _port = 0;
    // Each connection has a new one.
    std::shared_ptr<SocketStream> _stream;
    bool _isConnected = false;
    std::string _askingProxy;
    // Set while a connector is at work. The operation itself owns it, so nothing is left when the loop ends.
    std::weak_ptr<Connector> _connector;
    // The first one is being sent. The sending owns the list, for the same reason.
    std::weak_ptr<Sendings> _sendings;
};

} // namespace network
