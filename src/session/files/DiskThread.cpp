#include "session/files/DiskThread.h"

#include <thread>
#include <utility>

namespace solvane::service {

DiskThread::~DiskThread() {
    const std::lock_guard lock(_jobs->mutex);
    _jobs->waiting.clear();
}

void DiskThread::run(Job job) {
    const std::lock_guard lock(_jobs->mutex);
    _jobs->waiting.push_back(std::move(job));
    if (std::exchange(_jobs->areWorkedOff, true)) return;
    std::thread([jobs = _jobs] { workOff(jobs); }).detach();
}

void DiskThread::workOff(const std::shared_ptr<Jobs>& jobs) {
    for (;;) {
        Job job;
        {
            const std::lock_guard lock(jobs->mutex);
            jobs->areWorkedOff = !jobs->waiting.empty();
            if (!jobs->areWorkedOff) return;
            job = std::move(jobs->waiting.front());
            jobs->waiting.pop_front();
        }
        job();
    }
}

} // namespace solvane::service
