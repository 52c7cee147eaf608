#pragma once

#include <chrono>
#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "common/logging/ILogger.h"
#include "common/tasks/ITaskScheduler.h"
#include "common/tasks/ITaskSchedulerController.h"

namespace common {

// Keeps the tasks of all queues in the order in which they run. A derived class has the loop that runs them.
// Owned by a shared pointer only: queues may outlive it.
//
// Any thread may push a task, and make or finish a queue. No lock is held while a task runs.
class TaskScheduler : public ITaskScheduler,
                      public ITaskSchedulerController,
                      public std::enable_shared_from_this<TaskScheduler> {
public:
    // A task that always repeats at once rests for this period in between, so that it does not use a whole
    // processor core. runWhile and runQueue check their condition once in a period while there is no task.
    TaskScheduler(std::unique_ptr<ILogger> logger, const std::chrono::milliseconds& period);
    ~TaskScheduler() override;

    // ITaskScheduler
    std::unique_ptr<ITaskQueue> createTaskQueue(const std::string& name) override;
    void runWhile(const ITaskQueue::Condition& condition) override;
    void runTasks(const std::string& queueName, bool ignoreDelay) override;
    std::size_t taskCount() const override;

    // ITaskSchedulerController
    std::uint32_t schedule(const std::string& queueName, ITaskQueue::Task task,
                           const std::chrono::milliseconds& delay,
                           ITaskQueue::TaskPriority priority) override;
    void runQueue(const std::string& queueName, const ITaskQueue::Condition& condition,
                  bool ignoreDelay) override;
    void finishQueue(const std::string& queueName, ITaskQueue::Task finalTask, bool drop) override;
    bool hasTasks(const std::string& queueName) const override;

protected:
    using Time = std::chrono::steady_clock::time_point;
    // For a task that can run now, and for no task.
    static constexpr Time Now = Time::min();
    static constexpr Time Never = Time::max();

    // Tells the loop when to ask for the next task. That holds until the next call, also while a task runs:
    // the task may have a loop of its own. Any thread calls it, with the lock held.
    virtual void onNextTime(Time time) = 0;
    // Tells the loop again, when it may not have heard it.
    void repeatNextTime();

    ILogger& logger() const { return *_logger; }

private:
    struct Task;
    using Tasks = std::list<Task>;

    Tasks::iterator placeFor(ITaskQueue::TaskPriority priority);
    void runAgain(Tasks task);
    // A search from the front: most calls find a task there.
    Time nextTime(const std::string& queueName, bool ignoreDelay) const;
    void tellNextTime(Time time);
    // Returns false when no task can run before the end of a period.
    bool waitForTask(const std::string& queueName, bool ignoreDelay);

    const std::unique_ptr<ILogger> _logger;
    const std::chrono::milliseconds _period;
    mutable std::recursive_mutex _mutex;
    std::condition_variable_any _taskPushed;
    Tasks _tasks;
    std::set<std::string> _queues;
    std::set<std::string> _finishingQueues;
    std::uint32_t _nextId = 0;
    // The last time that the loop was told.
    Time _nextTime = Never;
};

} // namespace common
