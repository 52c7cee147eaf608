#pragma once

#include <functional>
#include <future>
#include <memory>
#include <utility>

#include "common/tasks/ITaskQueue.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

// Starts screen capturers and ends them, both beside the main thread: a busy screen may take long to answer.
class CapturerMaker {
public:
    using ResultCode = IScreenCapturer::ResultCode;
    // Called on another thread. Null after it has told the error.
    using Factory = std::function<std::unique_ptr<IScreenCapturer>(
        bool useFallback, const std::function<void(ResultCode)>& onError)>;
    // No capturer when it could not be made; the code says why.
    using Receiver = std::function<void(std::unique_ptr<IScreenCapturer>, ResultCode)>;

    // The queue must outlive the object, which waits for the capturer that is being made.
    CapturerMaker(Factory factory, common::ITaskQueue& queue) : _factory(std::move(factory)), _queue(queue) {}

    // One at a time. The receiver is called as a task of the queue, unless that has finished.
    void make(bool useFallback, Receiver receiver);
    // Nobody waits for its threads but the end of the process.
    static void end(std::unique_ptr<IScreenCapturer> capturer);

private:
    const Factory _factory;
    common::ITaskQueue& _queue;
    std::future<void> _making;
};

} // namespace rc
