#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "common/tasks/ITaskScheduler.h"

// A task queue with a clock that the test controls, so that no test waits for minutes. Other threads can push
// tasks.
class ManualTaskQueue final : public common::ITaskQueue {
public:
    // Moves the clock, and runs the tasks that become due, in the order of their times.
    void advance(std::int64_t milliseconds) {
        const std::lock_guard lock(_mutex);
        const auto end = _now + milliseconds;
        while (!_tasks.empty()) {
            const auto next = std::min_element(_tasks.begin(), _tasks.end(),
                                               [](const Entry& a, const Entry& b) { return a.due < b.due; });
            if (next->due > end) break;
            auto entry = std::move(*next);
            _tasks.erase(next);
            _now = std::max(_now, entry.due);
            run(entry);
        }
        _now = end;
    }
    // Runs the tasks that are due now, and the tasks without a delay that they push.
    void settle() { advance(0); }

    // The time until the next task, or -1 without a task.
    std::int64_t nextDelay() const {
        const std::lock_guard lock(_mutex);
        std::int64_t delay = -1;
        for (const auto& task : _tasks) {
            if (delay < 0 || task.due - _now < delay) delay = task.due - _now;
        }
        return delay;
    }

    std::string name() const override { return "ManualTaskQueue"; }
    std::uint32_t push(Task task, TaskPriority priority) override {
        return push(std::move(task), 0, priority);
    }
    std::uint32_t push(Task task, std::int64_t delayMs, TaskPriority) override {
        const std::lock_guard lock(_mutex);
        _tasks.push_back({std::move(task), _now + delayMs, delayMs, _nextId});
        return _nextId++;
    }
    void runNow(const Condition& condition, bool) override {
        while (!_tasks.empty() && condition()) runFirst();
    }
    void finish(Task finalTask, bool drop) override {
        if (drop) _tasks.clear();
        push(std::move(finalTask), 0, TaskPriority::Normal);
        while (!_tasks.empty()) runFirst();
    }
    bool hasTasks() const override { return !_tasks.empty(); }
    void assertOnNextPush() override {}

private:
    struct Entry {
        Task task;
        std::int64_t due;
        std::int64_t delay;
        std::uint32_t id;
    };

    void runFirst() {
        auto entry = std::move(_tasks.front());
        _tasks.erase(_tasks.begin());
        bool ignored = false;
        entry.task(ignored, entry.id);
    }
    void run(Entry& entry) {
        bool runAgain = false;
        entry.task(runAgain, entry.id);
        if (!runAgain) return;
        entry.due = _now + entry.delay;
        _tasks.push_back(std::move(entry));
    }

    mutable std::recursive_mutex _mutex;
    std::vector<Entry> _tasks;
    std::int64_t _now = 0;
    std::uint32_t _nextId = 0;
};

// Creates such queues. `queue` is the latest one.
struct ManualScheduler final : common::ITaskScheduler {
    std::unique_ptr<common::ITaskQueue> createTaskQueue(const std::string&) override {
        auto created = std::make_unique<ManualTaskQueue>();
        queue = created.get();
        return created;
    }
    int run() override { return 0; }
    void stop() override {}
    void runWhile(const common::ITaskQueue::Condition& condition) override {
        while (condition()) queue->settle();
    }
    void runTasks(const std::string&, bool) override {}
    std::size_t taskCount() const override { return 0; }
    common::IMainLoop& mainLoop() override { std::abort(); }

    ManualTaskQueue* queue = nullptr;
};
