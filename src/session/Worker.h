#pragma once

#include <algorithm>
#include <chrono>
#include <future>
#include <memory>
#include <utility>
#include <vector>

#include "common/tasks/ITaskQueue.h"

namespace solvane::service {

// Runs jobs that would block the main thread, each on a thread of its own.
class Worker {
public:
    explicit Worker(std::unique_ptr<common::ITaskQueue> queue) : _queue(std::move(queue)) {}
    // Waits for the jobs that still run. Their `done` is not called.
    ~Worker() {
        _jobs.clear();
        _queue->finish([] {}, true);
    }

    // Runs `job` on another thread, and then `done` with its result on the main thread.
    template <typename Job, typename Done>
    void run(Job job, Done done) {
        const auto isOver = [](const auto& each) {
            return each.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        };
        _jobs.erase(std::remove_if(_jobs.begin(), _jobs.end(), isOver), _jobs.end());
        // The future keeps its function until the next job. The job leaves it before: it may hold a password.
        auto work = std::make_shared<std::pair<Job, Done>>(std::move(job), std::move(done));
        _jobs.push_back(std::async(std::launch::async, [this, work = std::move(work)]() mutable {
            auto result = work->first();
            _queue->push([work = std::move(work), result = std::move(result)] { work->second(result); });
        }));
    }

    common::ITaskQueue& queue() const { return *_queue; }

private:
    const std::unique_ptr<common::ITaskQueue> _queue;
    std::vector<std::future<void>> _jobs;
};

} // namespace solvane::service
