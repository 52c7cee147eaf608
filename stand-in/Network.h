#pragma once

#include <boost/asio/any_io_executor.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/spawn.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/beast/core/error.hpp>
#include <boost/beast/http/error.hpp>
#include <boost/beast/websocket/error.hpp>

namespace net = boost::asio;
namespace beast = boost::beast;
namespace http = boost::beast::http;
namespace websocket = boost::beast::websocket;
using tcp = net::ip::tcp;

// Everything runs on one thread, with a coroutine for each client. A function with this parameter can wait,
// and other coroutines run meanwhile.
using Yield = net::yield_context;

// Lets coroutines wait for an event.
class Condition {
public:
    explicit Condition(const net::any_io_executor& executor)
        : _timer(executor, net::steady_timer::time_point::max()) {}

    template <class Token>
    auto asyncWait(Token&& token) {
        return _timer.async_wait(std::forward<Token>(token));
    }
    void wait(Yield yield) {
        beast::error_code released;
        asyncWait(yield[released]);
    }
    void release() { _timer.cancel(); }

private:
    net::steady_timer _timer;
};
