#include "common/tasks/AsioMainLoop.h"

#include <utility>

#include <boost/asio/posix/stream_descriptor.hpp>

namespace common {
namespace {

class DescriptorWatch final : public std::enable_shared_from_this<DescriptorWatch> {
public:
    DescriptorWatch(boost::asio::io_context& context, int descriptor, std::function<void()> onReadable)
        : _descriptor(context, descriptor), _onReadable(std::move(onReadable)) {}

    // The descriptor belongs to the caller.
    ~DescriptorWatch() { _descriptor.release(); }

    void wait() {
        _descriptor.async_wait(boost::asio::posix::stream_descriptor::wait_read,
                               [weak = weak_from_this()](const boost::system::error_code& error) {
                                   const auto watch = weak.lock();
                                   if (!watch || error) return;
                                   watch->_onReadable();
                                   watch->wait();
                               });
    }

private:
    boost::asio::posix::stream_descriptor _descriptor;
    const std::function<void()> _onReadable;
};

} // namespace

AsioMainLoop::AsioMainLoop(std::shared_ptr<boost::asio::io_context> context) : _context(std::move(context)) {}

void AsioMainLoop::run() {
    _isStopped = false;
    // run_one returns 0 only when the context itself was stopped.
    while (!_isStopped && _context->run_one() > 0) continue;
}

void AsioMainLoop::stop() {
    _isStopped = true;
}

IMainLoop::Watch AsioMainLoop::watch(int descriptor, std::function<void()> onReadable) {
    auto watch = std::make_shared<DescriptorWatch>(*_context, descriptor, std::move(onReadable));
    watch->wait();
    return watch;
}

} // namespace common
