#pragma once

#include <boost/asio/io_context.hpp>

#include "common/tasks/IMainLoop.h"

namespace common {

// The main loop of processes with the network client: the event loop of Boost.Asio.
class AsioMainLoop final : public IMainLoop {
public:
    explicit AsioMainLoop(std::shared_ptr<boost::asio::io_context> context);

    void run() override;
    void stop() override;
    Watch watch(int descriptor, std::function<void()> onReadable) override;

private:
    const std::shared_ptr<boost::asio::io_context> _context;
    bool _isStopped = false;
};

} // namespace common
