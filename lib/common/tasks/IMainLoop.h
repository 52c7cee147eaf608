#pragma once

#include <functional>
#include <memory>

namespace common {

// Where the main thread sleeps. It belongs to whoever owns the descriptors of the process: the network
// client's event loop, or Qt's where there are windows. The scheduler's tasks and the window messages are one
// descriptor among the others.
//
// For the main thread only.
class IMainLoop {
public:
    // Holds a watch: it ends when this is released, which has to happen before the loop goes.
    using Watch = std::shared_ptr<void>;

    virtual ~IMainLoop() = default;

    // Sleeps until a descriptor is ready, and calls who watches it, again and again until the loop is
    // stopped.
    virtual void run() = 0;
    // Also ends the loops that run inside this one, a dialog's for example.
    virtual void stop() = 0;
    // Calls while there is something to read (or the other end has gone). The descriptor has to be
    // non-blocking, and has one watch at a time.
    [[nodiscard]] virtual Watch watch(int descriptor, std::function<void()> onReadable) = 0;
};

} // namespace common
