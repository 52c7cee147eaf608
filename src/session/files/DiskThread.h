#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>

namespace solvane::service {

// Does one job after the other on a thread of its own. A disk that does not answer can hold up a job for
// ever: nobody waits for it, not even the end of the process, and so a job may refer only to what it owns.
class DiskThread {
public:
    using Job = std::function<void()>;

    DiskThread() = default;
    // What has not begun by then is dropped.
    ~DiskThread();
    DiskThread(const DiskThread&) = delete;
    DiskThread& operator=(const DiskThread&) = delete;

    // False when too many wait already: whoever asks faster than the disk answers must not fill the memory.
    bool run(Job job);

private:
    struct Jobs {
        std::mutex mutex;
        std::deque<Job> waiting;
        // A thread looks after them.
        bool areWorkedOff = false;
    };
    static void workOff(const std::shared_ptr<Jobs>& jobs);

    const std::shared_ptr<Jobs> _jobs = std::make_shared<Jobs>();
};

} // namespace solvane::service
