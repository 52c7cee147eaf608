#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/steady_timer.hpp>

#include "common/logging/Logger.h"
#include "network/socket/ITCPSocket.h"

namespace network {

class SocketStream;

struct Place {
    std::string host;
    std::uint16_t port = 0;
};

// Connects to the first that answers of all addresses of several places. They are tried in their order and
// side by side (RFC 8305): nobody waits for a dead one, such as IPv6 in many networks.
class Connector final : public std::enable_shared_from_this<Connector> {
public:
    // With the connection, and which place it leads to.
    using Completion =
        std::function<void(ITCPSocket::ErrorCode, std::shared_ptr<SocketStream>, std::size_t place)>;

    Connector(boost::asio::io_context& loop, std::chrono::milliseconds limit, bool keepAlive,
              std::vector<Place> places, Completion completion);

    // Begins with the next address, and comes back for the one after it.
    void goOn();
    void stop() { finish(ITCPSocket::ErrorCode::TcpConnectFailed); }

private:
    struct Candidate {
        boost::asio::ip::tcp::endpoint endpoint;
        std::size_t place;
    };

    void lookUp(std::size_t place);
    void connect(const Candidate& candidate);
    Candidate takeNext();
    void finish(ITCPSocket::ErrorCode code, const std::shared_ptr<SocketStream>& stream = nullptr,
                std::size_t place = 0);

    common::Logger _logger{"AsyncTCPSocket"};
    boost::asio::io_context& _loop;
    const std::chrono::milliseconds _limit;
    const bool _keepAlive;
    const std::vector<Place> _places;
    Completion _completion;
    boost::asio::steady_timer _lead;
    std::size_t _nextPlace = 0;
    std::deque<Candidate> _candidates;
    std::optional<bool> _wasV6;
    std::vector<std::shared_ptr<SocketStream>> _streams;
    int _underWay = 0;
};

} // namespace network
