#pragma once

#include <chrono>
#include <string>

#include "common/tasks/ITaskQueue.h"

namespace common {

// The scheduler, as its queues see it.
class ITaskSchedulerController {
public:
    virtual ~ITaskSchedulerController() = default;

    // Returns the task's id, or ITaskQueue::Refused when the queue is unknown or finishing.
    virtual std::uint32_t schedule(const std::string& queueName, ITaskQueue::Task task,
                                   const std::chrono::milliseconds& delay,
                                   ITaskQueue::TaskPriority priority) = 0;
    // Runs the queue's tasks on the calling thread while the condition is true. An empty name stands for all
    // queues.
    virtual void runQueue(const std::string& queueName, const ITaskQueue::Condition& condition,
                          bool ignoreDelay) = 0;
    virtual void finishQueue(const std::string& queueName, ITaskQueue::Task finalTask, bool drop) = 0;
    virtual bool hasTasks(const std::string& queueName) const = 0;
};

} // namespace common
