#pragma once

#include <chrono>
#include <string>

#include "common/tasks/ITaskQueue.h"

namespace common {

// The scheduler as its queues see it.
class ITaskSchedulerController {
public:
    virtual ~ITaskSchedulerController() = default;

    // The task's id, or ITaskQueue::Refused when the queue is unknown, finishing or finished.
    virtual std::uint32_t schedule(const std::string& queueName, ITaskQueue::Task task,
                                   const std::chrono::milliseconds& delay,
                                   ITaskQueue::TaskPriority priority) = 0;
    // Runs tasks of the queue on the calling thread while the condition holds; an empty name stands for any
    // queue.
    virtual void runQueue(const std::string& queueName, const ITaskQueue::Condition& condition,
                          bool ignoreDelay) = 0;
    virtual void finishQueue(const std::string& queueName, ITaskQueue::Task finalTask, bool drop) = 0;
    virtual bool hasTasks(const std::string& queueName) const = 0;
};

} // namespace common
