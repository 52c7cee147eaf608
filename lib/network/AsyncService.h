#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>

namespace network {
namespace detail {

// The event loop of all sockets, timers and look-ups of the network client. At its end it destroys the
// handlers that never ran, then calls the callback.
class AsyncExecutor {
public:
    explicit AsyncExecutor(std::function<void()> destroyed);
    ~AsyncExecutor();

    boost::asio::io_context& ioContext() { return *_ioContext; }
    // Destroys the handlers that have not run, as the end of the loop does. No handler runs after that.
    void abandon();
    // Ends the loop when it has no work left.
    void stop();

private:
    struct Loop : boost::asio::io_context {
        using execution_context::shutdown;
    };

    const std::function<void()> _destroyed;
    std::unique_ptr<Loop> _ioContext;
    boost::asio::executor_work_guard<boost::asio::io_context::executor_type> _work;
};

} // namespace detail

// The event loop of the network client. It has no thread of its own: the main thread sleeps in it (see
// common::AsioMainLoop), so every completion runs on the main thread, between its tasks.
class AsyncService {
public:
    explicit AsyncService(std::string name, std::function<void()> destroyed = {});
    virtual ~AsyncService();
    AsyncService(const AsyncService&) = delete;
    AsyncService& operator=(const AsyncService&) = delete;

    // Logs a function that takes two seconds or more: it blocks everything else on the loop.
    void PostAt(std::function<void()> function, std::chrono::steady_clock::time_point when);
    void PostDelayed(std::function<void()> function, std::int64_t delayMs);

    // Drops everything under way. Only for the owner of the loop, after the loop has ended.
    void Abandon() { _executor->abandon(); }

    boost::asio::io_context& IoContext() { return _executor->ioContext(); }
    const std::string& Name() const { return _name; }

private:
    const std::string _name;
    const std::shared_ptr<detail::AsyncExecutor> _executor;
};

} // namespace network
