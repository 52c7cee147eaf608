#pragma once

#include <atomic>
#include <memory>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskSchedulerController.h"

namespace common {

// A queue may outlive its scheduler. It then accepts no tasks.
class TaskQueue final : public ITaskQueue {
public:
    TaskQueue(std::weak_ptr<ITaskSchedulerController> scheduler, std::string name);
    ~TaskQueue() override;

    // ITaskQueue
    std::string name() const override;
    std::uint32_t push(Task task, TaskPriority priority) override;
    std::uint32_t push(Task task, std::int64_t delayMs, TaskPriority priority) override;
    void runNow(const Condition& condition, bool ignoreDelay) override;
    void finish(Task finalTask, bool drop) override;
    bool hasTasks() const override;
    void assertOnNextPush() override;

private:
    std::atomic<bool> _debugAssertOnNextPush = false;
    const std::weak_ptr<ITaskSchedulerController> _scheduler;
    const std::string _name;
    Logger _logger{"TaskQueue"};
};

} // namespace common
