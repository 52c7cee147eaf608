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

// Connects to the first address that answers, among all addresses of several places. It starts them one after
// the other without waiting for a failure (RFC 8305), so a dead address, such as IPv6 in many networks,
// delays no connection.
class Connector final : public std::enable_shared_from_this<Connector> {
public:
    // Gets the connection, and the index of its place.
    using Completion =
        std::function<void(ITCPSocket::ErrorCode, std::shared_ptr<SocketStream>, std::size_t place)>;

    Connector(boost::asio::io_context& loop, std::chrono::milliseconds limit, bool keepAlive,
              std::vector<Place> places, Completion completion);

    // Starts the next address, and sets the timer for the one after it.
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
