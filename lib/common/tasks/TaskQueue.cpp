#include "common/tasks/TaskQueue.h"

#include <boost/assert.hpp>

namespace common {

TaskQueue::TaskQueue(std::weak_ptr<ITaskSchedulerController> scheduler, std::string name)
    : _scheduler(std::move(scheduler)), _name(std::move(name)) {
    _logger.trace("create task queue: '%s'", _name.c_str());
}

TaskQueue::~TaskQueue() {
    _logger.trace("destroy task queue: '%s'", _name.c_str());
    finish([] {}, false);
}

std::string TaskQueue::name() const {
    return _name;
}

std::uint32_t TaskQueue::push(Task task, TaskPriority priority) {
    return push(std::move(task), 0, priority);
}

std::uint32_t TaskQueue::push(Task task, std::int64_t delayMs, TaskPriority priority) {
    BOOST_ASSERT_MSG(!_debugAssertOnNextPush, "unexpected task push");
    const auto scheduler = _scheduler.lock();
    if (!scheduler) return Refused;
    return scheduler->schedule(_name, std::move(task), std::chrono::milliseconds(delayMs), priority);
}

void TaskQueue::runNow(const Condition& condition, bool ignoreDelay) {
    if (const auto scheduler = _scheduler.lock()) scheduler->runQueue(_name, condition, ignoreDelay);
}

void TaskQueue::finish(Task finalTask, bool drop) {
    if (const auto scheduler = _scheduler.lock()) scheduler->finishQueue(_name, std::move(finalTask), drop);
}

bool TaskQueue::hasTasks() const {
    const auto scheduler = _scheduler.lock();
    return scheduler && scheduler->hasTasks(_name);
}

void TaskQueue::assertOnNextPush() {
    _debugAssertOnNextPush = true;
}

} // namespace common
