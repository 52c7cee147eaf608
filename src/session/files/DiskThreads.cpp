#include "session/files/DiskThreads.h"

#include <thread>
#include <utility>

namespace solvane::service {

DiskThreads::~DiskThreads() {
    const std::lock_guard lock(_jobs->mutex);
    _jobs->waiting.clear();
}

bool DiskThreads::run(Job job) {
    const std::lock_guard lock(_jobs->mutex);
    if (_jobs->waiting.size() >= _mostWaiting) return false;
    _jobs->waiting.push_back(std::move(job));
    if (_jobs->threads < _mostThreads) {
        ++_jobs->threads;
        std::thread([jobs = _jobs] { workOff(jobs); }).detach();
    }
    return true;
}

void DiskThreads::workOff(const std::shared_ptr<Jobs>& jobs) {
    for (;;) {
        Job job;
        {
            const std::lock_guard lock(jobs->mutex);
            if (jobs->waiting.empty()) {
                --jobs->threads;
                return;
            }
            job = std::move(jobs->waiting.front());
            jobs->waiting.pop_front();
        }
        job();
    }
}

} // namespace solvane::service
