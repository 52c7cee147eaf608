#include "session/files/Worker.h"

#include <thread>
#include <utility>

namespace solvane::service {

Worker::~Worker() {
    const std::lock_guard lock(_jobs->mutex);
    _jobs->waiting.clear();
}

void Worker::run(Job job) {
    const std::lock_guard lock(_jobs->mutex);
    _jobs->waiting.push_back(std::move(job));
    if (std::exchange(_jobs->areWorkedOff, true)) return;
    std::thread([jobs = _jobs] { workOff(jobs); }).detach();
}

void Worker::workOff(const std::shared_ptr<Jobs>& jobs) {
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
