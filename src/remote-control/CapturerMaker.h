#pragma once

#include <functional>
#include <future>
#include <memory>

#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

// Starts screen capturers and ends them, both beside the main thread: a busy screen may take long to answer.
class CapturerMaker {
public:
    // No capturer when it could not be made; the code says why.
    using Receiver = std::function<void(std::unique_ptr<IScreenCapturer>, IScreenCapturer::ResultCode)>;

    // Both must outlive the object. It waits for the capturer that is being made.
    CapturerMaker(common::IParams& params, common::ITaskQueue& queue) : _params(params), _queue(queue) {}

    // One at a time. The receiver is called as a task of the queue, unless that has finished.
    void make(bool useFallback, Receiver receiver);
    // Nobody waits for its threads but the end of the process.
    static void end(std::unique_ptr<IScreenCapturer> capturer);

private:
    common::IParams& _params;
    common::ITaskQueue& _queue;
    std::future<void> _making;
};

} // namespace rc
