#include "network/AsyncService.h"

#include <memory>
#include <utility>

#include <boost/asio/steady_timer.hpp>

#include "common/logging/Logger.h"

namespace network {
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

void AsyncService::PostDelayed(std::function<void()> function, std::int64_t delayMs) {
    // The handler keeps its timer alive until it has run.
    const auto timer = std::make_shared<boost::asio::steady_timer>(_loop, std::chrono::milliseconds(delayMs));
    timer->async_wait([timer, function = std::move(function)](const boost::system::error_code& error) {
        if (!error) runTimed(function);
    });
}

} // namespace network
