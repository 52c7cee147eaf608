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

// All pending tasks of all queues, in the order in which they run once they are due. A derived class brings
// the loop that asks for them. Always owned by a shared pointer: queues refer to it weakly and may outlive
// it.
//
// Any thread may push, finish a queue or create one. The lock is never held while a task runs.
class TaskScheduler : public ITaskScheduler,
                      public ITaskSchedulerController,
                      public std::enable_shared_from_this<TaskScheduler> {
public:
    // A task that always wants to run again at once rests for a period in between, so that polling costs no
    // whole core. The synchronous loops (runWhile, runQueue) look at their condition once in a period while
    // there is nothing to run.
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
    // For a task that can run at once, and for none at all.
    static constexpr Time Now = Time::min();
    static constexpr Time Never = Time::max();

    // Tells the loop from which time on it has to ask for tasks. That holds until it is told another one,
    // also while a task runs: the task may run a loop of its own, in which the others have to go on. Called
    // from any thread, under the lock.
    virtual void onNextTime(Time time) = 0;
    // Tells it once more, to a loop that can't have heard it.
    void repeatNextTime();

    ILogger& logger() const { return *_logger; }

private:
    struct Task;
    using Tasks = std::list<Task>;

    Tasks::iterator placeFor(ITaskQueue::TaskPriority priority);
    void runAgain(Tasks task);
    // Since most find a task that can run near the front, this costs little where there are many.
    Time nextTime(const std::string& queueName, bool ignoreDelay) const;
    void tellNextTime(Time time);
    // False when there is none to run by the end of a period.
    bool waitForTask(const std::string& queueName, bool ignoreDelay);

    const std::unique_ptr<ILogger> _logger;
    const std::chrono::milliseconds _period;
    mutable std::recursive_mutex _mutex;
    std::condition_variable_any _taskPushed;
    Tasks _tasks;
    std::set<std::string> _queues;
    std::set<std::string> _finishingQueues;
    std::uint32_t _nextId = 0;
    // What the loop has been told.
    Time _nextTime = Never;
};

} // namespace common
