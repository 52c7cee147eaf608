#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>

namespace network {
namespace detail {

// Every socket, timer and look-up of the network client lives on this event loop. Handlers that never ran are
// destroyed with it, uncalled; then the callback tells its owner.
class AsyncExecutor {
public:
    explicit AsyncExecutor(std::function<void()> destroyed);
    ~AsyncExecutor();

    boost::asio::io_context& ioContext() { return *_ioContext; }
    // Destroys the handlers that have not run, as the end of the loop does. Nothing runs here any more.
    void abandon();
    // Lets the loop run out of work, and ends it.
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

// The event loop of the asynchronous network client. It has no thread of its own: the main thread sleeps in
// it (see common::AsioMainLoop), so every completion runs there, between the tasks.
class AsyncService {
public:
    explicit AsyncService(std::string name, std::function<void()> destroyed = {});
    virtual ~AsyncService();
    AsyncService(const AsyncService&) = delete;
    AsyncService& operator=(const AsyncService&) = delete;

    // A function that takes two seconds or more is told in the log: nothing else runs meanwhile.
    void PostAt(std::function<void()> function, std::chrono::steady_clock::time_point when);
    void PostDelayed(std::function<void()> function, std::int64_t delayMs);

    // The end of everything that is under way. For the owner of the loop, when nobody runs it any more.
    void Abandon() { _executor->abandon(); }

    boost::asio::io_context& IoContext() { return _executor->ioContext(); }
    const std::string& Name() const { return _name; }

private:
    const std::string _name;
    const std::shared_ptr<detail::AsyncExecutor> _executor;
};

} // namespace network
