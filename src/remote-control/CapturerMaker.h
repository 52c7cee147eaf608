#pragma once

#include <functional>
#include <future>
#include <memory>
#include <utility>

#include "common/tasks/ITaskQueue.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

// Starts and ends screen capturers on other threads. With a busy screen, this can take long.
class CapturerMaker {
public:
    using ResultCode = IScreenCapturer::ResultCode;
    // Called on another thread. Reports an error and returns null when the capturer can't be made.
    using Factory = std::function<std::unique_ptr<IScreenCapturer>(
        bool useFallback, const std::function<void(ResultCode)>& onError)>;
    // Gets null and the reason when the capturer could not be made.
    using Receiver = std::function<void(std::unique_ptr<IScreenCapturer>, ResultCode)>;

    // The queue must outlive this object. The destructor waits for a capturer that is being made.
    CapturerMaker(Factory factory, common::ITaskQueue& queue) : _factory(std::move(factory)), _queue(queue) {}

    // Makes one capturer at a time. The receiver is called as a task of the queue, unless that has finished.
    void make(bool useFallback, Receiver receiver);
    // Returns at once. Only the end of the process waits for the thread.
    static void end(std::unique_ptr<IScreenCapturer> capturer);

private:
    const Factory _factory;
    common::ITaskQueue& _queue;
    std::future<void> _making;
};

} // namespace rc
