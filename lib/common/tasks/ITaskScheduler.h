#pragma once

#include <cstddef>
#include <memory>
#include <string>

#include "common/tasks/IMainLoop.h"
#include "common/tasks/ITaskQueue.h"

namespace common {

// The main thread's scheduler, as components see it.
class ITaskScheduler {
public:
    virtual ~ITaskScheduler() = default;

    virtual std::unique_ptr<ITaskQueue> createTaskQueue(const std::string& name) = 0;
    // Runs the main loop until it is stopped, or the last queue has finished. Returns 0.
    virtual int run() = 0;
    virtual void stop() = 0;
    virtual void runWhile(const ITaskQueue::Condition& condition) = 0;
    // Runs at most one task of the queue, or of any queue when the name is empty.
    virtual void runTasks(const std::string& queueName, bool ignoreDelay) = 0;
    virtual std::size_t taskCount() const = 0;
    // The main loop also waits for descriptors: IMainLoop::watch.
    virtual IMainLoop& mainLoop() = 0;
};

} // namespace common
