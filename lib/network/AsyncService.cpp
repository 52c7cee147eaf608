#include "network/AsyncService.h"

#include <utility>

#include <boost/asio/steady_timer.hpp>

#include "common/logging/Logger.h"

namespace network {
namespace detail {

AsyncExecutor::AsyncExecutor(std::function<void()> destroyed)
    : _destroyed(std::move(destroyed)),
      _ioContext(std::make_unique<Loop>()),
      _work(boost::asio::make_work_guard(*_ioContext)) {}

AsyncExecutor::~AsyncExecutor() {
    stop();
    _ioContext.reset();
    if (_destroyed) _destroyed();
}

void AsyncExecutor::stop() {
    _work.reset();
    _ioContext->stop();
}

void AsyncExecutor::abandon() {
    stop();
    _ioContext->shutdown();
}

} // namespace detail

namespace {

void runTimed(const std::function<void()>& function) {
    using namespace std::chrono;
    const auto start = steady_clock::now();
    function();
    const auto passed = static_cast<int>(duration_cast<seconds>(steady_clock::now() - start).count());
    if (passed > 1) {
        common::Logger("AsyncService")
            .warning("foundation poll event loop runs more than one second (%d).", passed);
    }
}

} // namespace

AsyncService::AsyncService(std::string name, std::function<void()> destroyed)
    : _name(std::move(name)), _executor(std::make_shared<detail::AsyncExecutor>(std::move(destroyed))) {}

AsyncService::~AsyncService() {
    _executor->stop();
}

void AsyncService::PostAt(std::function<void()> function, std::chrono::steady_clock::time_point when) {
    // The handler keeps its timer alive until it has run.
    auto timer = std::make_shared<boost::asio::steady_timer>(_executor->ioContext(), when);
    timer->async_wait([timer, function = std::move(function)](const boost::system::error_code& error) {
        if (!error) runTimed(function);
    });
}

void AsyncService::PostDelayed(std::function<void()> function, std::int64_t delayMs) {
    PostAt(std::move(function), std::chrono::steady_clock::now() + std::chrono::milliseconds(delayMs));
}

} // namespace network
