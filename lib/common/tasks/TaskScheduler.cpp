#include "common/tasks/TaskScheduler.h"

#include <algorithm>

#include "common/tasks/TaskQueue.h"
#include "text/Random.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace common {

namespace {

// A task that repeats in whole seconds moves towards the clock's full second, by a tenth of its delay each
// time. Soon all such tasks of all processes wake the processor together.
Clock::time_point nextTurn(Clock::time_point now, std::chrono::milliseconds delay) {
    const auto due = now + delay;
    if (delay < 1s || delay % 1s != 0ms) return due;
    // The task may have run just before the full second.
    return due - std::min<Clock::duration>((due.time_since_epoch() + 1ms) % 1s, delay / 10);
}

} // namespace

struct TaskScheduler::Task {
    ITaskQueue::Task run;
    Clock::time_point due;
    std::chrono::milliseconds delay;
    std::string queueName;
    std::uint32_t id;
    ITaskQueue::TaskPriority priority;
    // The task may run earlier when the loop is awake anyway.
    Time restsUntil = Now;

    bool belongsTo(const std::string& name) const { return name.empty() || name == queueName; }
    // Time counts in whole milliseconds: a task may run up to one early.
    bool isDue(Time now) const { return now - due > -1ms; }
};

TaskScheduler::TaskScheduler(std::unique_ptr<ILogger> logger, const std::chrono::milliseconds& period)
    : _logger(std::move(logger)), _period(period) {}

TaskScheduler::~TaskScheduler() = default;

std::unique_ptr<ITaskQueue> TaskScheduler::createTaskQueue(const std::string& name) {
    const auto fullName = name + " (" + util::generateRandomString(10) + ")";
    const std::lock_guard lock(_mutex);
    _queues.insert(fullName);
    return std::make_unique<TaskQueue>(shared_from_this(), fullName);
}

void TaskScheduler::runWhile(const ITaskQueue::Condition& condition) {
    runQueue({}, condition, false);
}

void TaskScheduler::runTasks(const std::string& queueName, bool ignoreDelay) {
    // A list with one task: its record moves between the lists without a copy.
    Tasks running;
    {
        const std::lock_guard lock(_mutex);
        const auto now = Clock::now();
        const auto task = std::find_if(_tasks.begin(), _tasks.end(), [&](const Task& task) {
            return task.belongsTo(queueName) && (ignoreDelay || task.isDue(now));
        });
        if (task != _tasks.end()) running.splice(running.end(), _tasks, task);
        tellNextTime(nextTime({}, false));
        if (running.empty()) return;
        if (_queues.count(task->queueName) == 0) {
            _logger->warning("Task '%u' will be dropped, target queue not found: '%s'", task->id,
                             task->queueName.c_str());
            return;
        }
    }
    bool again = false;
    running.front().run(again, running.front().id);
    if (again) runAgain(std::move(running));
}

void TaskScheduler::runAgain(Tasks running) {
    const std::lock_guard lock(_mutex);
    auto& task = running.front();
    if (_finishingQueues.count(task.queueName) > 0) {
        _logger->warning("Taskqueue is in releasing state, task wont be rescheduled: '%s'",
                         task.queueName.c_str());
    } else if (_queues.count(task.queueName) == 0) {
        _logger->warning("Task won't be re-scheduled, target queue not found: '%s'", task.queueName.c_str());
    } else {
        const auto now = Clock::now();
        task.due = nextTurn(now, task.delay);
        task.restsUntil = now + _period;
        // The task goes behind the first less urgent one: an urgent task that always repeats would otherwise
        // keep that from running.
        auto place = placeFor(task.priority);
        if (place != _tasks.end()) ++place;
        _tasks.splice(place, running);
        tellNextTime(nextTime({}, false));
    }
}

std::size_t TaskScheduler::taskCount() const {
    const std::lock_guard lock(_mutex);
    return _tasks.size();
}

std::uint32_t TaskScheduler::schedule(const std::string& queueName, ITaskQueue::Task task,
                                      const std::chrono::milliseconds& delay,
                                      ITaskQueue::TaskPriority priority) {
    std::unique_lock lock(_mutex);
    if (_queues.count(queueName) == 0 || _finishingQueues.count(queueName) > 0) return ITaskQueue::Refused;
    const auto id = _nextId++;
    const auto due = Clock::now() + delay;
    _tasks.insert(placeFor(priority), {std::move(task), due, delay, queueName, id, priority});
    tellNextTime(std::min(_nextTime, delay > 0ms ? due : Now));
    // The thread that wakes up needs the lock at once.
    lock.unlock();
    _taskPushed.notify_all();
    return id;
}

TaskScheduler::Tasks::iterator TaskScheduler::placeFor(ITaskQueue::TaskPriority priority) {
    if (priority == ITaskQueue::TaskPriority::Normal) return _tasks.end();
    return std::find_if(_tasks.begin(), _tasks.end(),
                        [&](const Task& other) { return other.priority < priority; });
}

void TaskScheduler::runQueue(const std::string& queueName, const ITaskQueue::Condition& condition,
                             bool ignoreDelay) {
    while (condition()) {
        if (!waitForTask(queueName, ignoreDelay)) continue;
        _logger->trace("%s task to run:", queueName.c_str());
        runTasks(queueName, ignoreDelay);
    }
    _logger->trace("tasks done");
}

void TaskScheduler::finishQueue(const std::string& queueName, ITaskQueue::Task finalTask, bool drop) {
    _logger->debug("Finish called on messagequeue: %s", queueName.c_str());
    {
        // The task is destroyed without the lock: its end may need other locks.
        Tasks dropped;
        const std::lock_guard lock(_mutex);
        if (drop) {
            _logger->debug("Drop all tasks on messagequeue: %s", queueName.c_str());
            for (auto task = _tasks.begin(); task != _tasks.end();) {
                const auto next = std::next(task);
                if (task->belongsTo(queueName)) dropped.splice(dropped.end(), _tasks, task);
                task = next;
            }
        }
        schedule(queueName, std::move(finalTask), 0ms, ITaskQueue::TaskPriority::Normal);
        _finishingQueues.insert(queueName);
    }
    runQueue(
        queueName, [&] { return hasTasks(queueName); }, true);

    bool wasLast;
    {
        const std::lock_guard lock(_mutex);
        _finishingQueues.erase(queueName);
        wasLast = _queues.erase(queueName) > 0 && _queues.empty();
    }
    if (wasLast) stop();
    _logger->debug("Finished messagequeue: %s", queueName.c_str());
}

bool TaskScheduler::hasTasks(const std::string& queueName) const {
    const std::lock_guard lock(_mutex);
    return std::any_of(_tasks.begin(), _tasks.end(),
                       [&](const Task& task) { return task.queueName == queueName; });
}

TaskScheduler::Time TaskScheduler::nextTime(const std::string& queueName, bool ignoreDelay) const {
    const auto now = Clock::now();
    auto next = Never;
    for (const auto& task : _tasks) {
        if (!task.belongsTo(queueName)) continue;
        const bool waitsForDelay = !ignoreDelay && task.delay > 0ms;
        next = std::min(next, waitsForDelay ? task.due : task.restsUntil);
        if (next <= now) return Now;
    }
    return next;
}

void TaskScheduler::tellNextTime(Time time) {
    if (time == _nextTime) return;
    _nextTime = time;
    onNextTime(time);
}

void TaskScheduler::repeatNextTime() {
    const std::lock_guard lock(_mutex);
    onNextTime(_nextTime);
}

bool TaskScheduler::waitForTask(const std::string& queueName, bool ignoreDelay) {
    std::unique_lock lock(_mutex);
    const auto deadline = Clock::now() + _period;
    while (true) {
        const auto next = nextTime(queueName, ignoreDelay);
        if (next == Now) return true;
        if (Clock::now() >= deadline) return false;
        _taskPushed.wait_until(lock, std::min(next, deadline));
    }
}

} // namespace common
