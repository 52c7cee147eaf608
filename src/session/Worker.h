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
        _jobs.push_back(std::async(std::launch::async, [this, job = std::move(job), done = std::move(done)] {
            _queue->push([done, result = job()] { done(result); });
        }));
    }

    common::ITaskQueue& queue() const { return *_queue; }

private:
    const std::unique_ptr<common::ITaskQueue> _queue;
    std::vector<std::future<void>> _jobs;
};

} // namespace solvane::service
