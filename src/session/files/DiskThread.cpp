#include "session/files/DiskThread.h"

#include <thread>
#include <utility>

namespace solvane::service {
namespace {

constexpr std::size_t mostWaiting = 1000;

} // namespace

DiskThread::~DiskThread() {
    const std::lock_guard lock(_jobs->mutex);
    _jobs->waiting.clear();
}

bool DiskThread::run(Job job) {
    const std::lock_guard lock(_jobs->mutex);
    if (_jobs->waiting.size() >= mostWaiting) return false;
    _jobs->waiting.push_back(std::move(job));
    if (!std::exchange(_jobs->areWorkedOff, true)) std::thread([jobs = _jobs] { workOff(jobs); }).detach();
    return true;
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
