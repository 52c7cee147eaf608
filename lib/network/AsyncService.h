#pragma once

#include <cstdint>
#include <functional>

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>

namespace network {

// The event loop of all sockets, timers and look-ups of the network client. It has no thread of its own: the
// main thread sleeps in it (see common::AsioMainLoop), so every completion runs on the main thread, between
// its tasks.
class AsyncService {
public:
    // Logs a function that takes two seconds or more: it blocks everything else on the loop.
    void PostDelayed(std::function<void()> function, std::int64_t delayMs);

    // Destroys everything under way without calling it. Only for the owner of the loop, after the loop has
    // ended.
    void Abandon() { _loop.shutdown(); }

    boost::asio::io_context& IoContext() { return _loop; }

private:
    struct Loop : boost::asio::io_context {
        using execution_context::shutdown;
    };

    Loop _loop;
    const boost::asio::executor_work_guard<boost::asio::io_context::executor_type> _work{
        _loop.get_executor()};
};

} // namespace network
