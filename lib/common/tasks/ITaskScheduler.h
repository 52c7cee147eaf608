#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "common/tasks/IMainLoop.h"
#include "common/tasks/ITaskQueue.h"

namespace common {

// The main thread's scheduler. Components keep a queue and never see more than this.
class ITaskScheduler {
public:
    virtual ~ITaskScheduler() = default;

    virtual std::unique_ptr<ITaskQueue> createTaskQueue(const std::string& name) = 0;
    // Runs the main loop until it is stopped or the last queue has finished; always 0.
    virtual int run(const std::vector<std::string>& arguments) = 0;
    virtual void stop() = 0;
    virtual void runWhile(const ITaskQueue::Condition& condition) = 0;
    // Runs at most one task; an empty name stands for any queue.
    virtual void runTasks(const std::string& queueName, bool ignoreDelay) = 0;
    virtual std::size_t taskCount() const = 0;
    // For what else the main thread has to wait for, see IMainLoop::watch.
    virtual IMainLoop& mainLoop() = 0;
};

} // namespace common
