#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include <boost/asio/ip/tcp.hpp>

#include "common/logging/Logger.h"

namespace network {

using ResolvedEndpoint = boost::asio::ip::tcp::endpoint;

// Finds the addresses of a host. It answers within the limit, also when the system takes longer.
class HostResolver final {
public:
    using Completion =
        std::function<void(const boost::system::error_code&, const std::vector<ResolvedEndpoint>&)>;

    explicit HostResolver(boost::asio::io_context& loop) : _loop(loop) {}

    void Lookup(const std::string& host, std::uint16_t port, std::chrono::milliseconds limit,
                Completion completion);

private:
    boost::asio::io_context& _loop;
};

} // namespace network
