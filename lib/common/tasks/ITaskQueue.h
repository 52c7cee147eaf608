#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>
#include <utility>

namespace common {

// A named queue of tasks, which run one after the other on the scheduler's thread. Any thread may push one.
// The queue's end runs the tasks that are left, also delayed ones. To drop them, call finish with `drop`.
//
// The client runs on laptops for years, and each wake-up takes battery. So wait for an event, or name the
// time of the next step. Repeat a task only for something that a person notices, such as a countdown.
class ITaskQueue {
public:
    // The normal priority is 0. A higher one is more urgent.
    enum class TaskPriority : int { Normal, High, Highest };

    // A task that sets `runAgain` runs again after its delay, or up to a tenth earlier to save a wake-up.
    // Other tasks may be plain functions. A task must not throw.
    class Task : public std::function<void(bool& runAgain, std::uint32_t id)> {
    public:
        using function::function;
        template <typename Once, typename = std::enable_if_t<std::is_invocable_v<Once&>>>
        Task(Once once) : function([once = std::move(once)](bool&, std::uint32_t) mutable { once(); }) {}
    };
    using Condition = std::function<bool()>;

    // The result of a push when the queue is finishing, or its scheduler is gone.
    static constexpr std::uint32_t Refused = 0xFFFFFFFF;

    virtual ~ITaskQueue() = default;

    virtual std::string name() const = 0;
    virtual std::uint32_t push(Task task, TaskPriority priority = TaskPriority::Normal) = 0;
    virtual std::uint32_t push(Task task, std::int64_t delayMs,
                               TaskPriority priority = TaskPriority::Normal) = 0;
    // Runs this queue's tasks on the calling thread while the condition is true.
    virtual void runNow(const Condition& condition, bool ignoreDelay) = 0;
    virtual void finish(Task finalTask, bool drop) = 0;
    virtual bool hasTasks() const = 0;
    // Reports every later push as a failed assertion, and accepts it.
    virtual void assertOnNextPush() = 0;
};

} // namespace common
