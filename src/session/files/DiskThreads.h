#pragma once

#include <cstddef>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

namespace solvane::service {

// Does jobs on threads of their own. A disk that does not answer can hold up a job for ever. Neither other
// jobs nor the end of the process wait for it, so a job may refer only to what it owns.
class DiskThreads {
public:
    using Job = std::function<void()>;

    explicit DiskThreads(std::size_t mostThreads = 32, std::size_t mostWaiting = 1000)
        : _mostThreads(mostThreads), _mostWaiting(mostWaiting) {}
    // Drops the jobs that have not begun.
    ~DiskThreads();
    DiskThreads(const DiskThreads&) = delete;
    DiskThreads& operator=(const DiskThreads&) = delete;

    // False when too many jobs wait already, since they would fill the memory.
    bool run(Job job);

private:
    struct Jobs {
        std::mutex mutex;
        std::deque<Job> waiting;
        // Threads that work or hang.
        std::size_t threads = 0;
    };
    static void workOff(const std::shared_ptr<Jobs>& jobs);

    const std::size_t _mostThreads;
    const std::size_t _mostWaiting;
    const std::shared_ptr<Jobs> _jobs = std::make_shared<Jobs>();
};

} // namespace solvane::service
