#pragma once

#include <functional>
#include <memory>

namespace common {

// The loop in which the main thread sleeps: the network client's, or Qt's in processes with windows. The
// scheduler's tasks and the window messages are one descriptor of it.
//
// Use it on the main thread only.
class IMainLoop {
public:
    // Ends the watch when it is released. Release it before the loop is destroyed.
    using Watch = std::shared_ptr<void>;

    virtual ~IMainLoop() = default;

    // Sleeps until a descriptor is ready, calls its function, and goes on until it is stopped.
    virtual void run() = 0;
    // Also ends the loops within this one, such as a dialog's.
    virtual void stop() = 0;
    // Calls the function while the descriptor can be read, or its other end is closed. The descriptor must be
    // non-blocking, and can have one watch at a time.
    [[nodiscard]] virtual Watch watch(int descriptor, std::function<void()> onReadable) = 0;
};

} // namespace common
