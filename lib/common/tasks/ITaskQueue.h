#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>
#include <utility>

namespace common {

// A named serial queue of the scheduler. Tasks are pushed from any thread and run on the scheduler's thread.
// Destroying a queue first runs what is left in it, delayed tasks included; finish with `drop` discards it.
//
// People leave the client running on laptops for years, and each wake-up costs battery. So wait for an event,
// or name the time of the next step. A period is only for what somebody can notice, such as a heartbeat or a
// countdown.
class ITaskQueue {
public:
    // 0 is ordinary; a larger value is more urgent.
    enum class TaskPriority : int { Normal, High, Highest };

    // A task that sets `runAgain` runs again after its delay, or up to a tenth sooner where that saves a
    // wake-up. One that never does may be a plain function. Tasks must not throw.
    class Task : public std::function<void(bool& runAgain, std::uint32_t id)> {
    public:
        using function::function;
        template <typename Once, typename = std::enable_if_t<std::is_invocable_v<Once&>>>
        Task(Once once) : function([once = std::move(once)](bool&, std::uint32_t) mutable { once(); }) {}
    };
    using Condition = std::function<bool()>;

    // What a push answers when the queue is finishing, finished or has lost its scheduler.
    static constexpr std::uint32_t Refused = 0xFFFFFFFF;

    virtual ~ITaskQueue() = default;

    virtual std::string name() const = 0;
    virtual std::uint32_t push(Task task, TaskPriority priority = TaskPriority::Normal) = 0;
    virtual std::uint32_t push(Task task, std::int64_t delayMs,
                               TaskPriority priority = TaskPriority::Normal) = 0;
    // Works off this queue on the calling thread while the condition holds.
    virtual void runNow(const Condition& condition, bool ignoreDelay) = 0;
    virtual void finish(Task finalTask, bool drop) = 0;
    virtual bool hasTasks() const = 0;
    // From now on every push is reported as a failed assertion (and still accepted).
    virtual void assertOnNextPush() = 0;
};

} // namespace common
