#include "session/ProcessCheckerWatch.h"

#include <chrono>
#include <mutex>
#include <thread>
#include <utility>

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "synchapi.h"

namespace solvane::service {
namespace {

// A main thread that does not turn for so long hangs.
constexpr auto patience = std::chrono::seconds(2);
// An agent has a watch for each session, and one process checker for years: what is over must not wait for
// it.
constexpr DWORD lookPeriodMs = 10'000;

} // namespace

// The thread outlives the object for a moment.
struct ProcessCheckerWatch::Shared {
    std::mutex mutex;
    // Null when the watch is over.
    common::ITaskQueue* queue;
    bool isHeard = false;

    bool isOver() {
        const std::lock_guard lock(mutex);
        return !queue;
    }
};

ProcessCheckerWatch::ProcessCheckerWatch(DWORD processId, common::ITaskQueue& queue,
                                         std::function<void()> onEnd)
    : _shared(std::make_shared<Shared>()) {
    _shared->queue = &queue;
    if (processId == 0) return;
    std::thread([processId, onEnd = std::move(onEnd), shared = _shared] {
        {
            const common::ScopedHandle process(OpenProcess(SYNCHRONIZE, FALSE, processId));
            while (process.isValid() && WaitForSingleObject(process.get(), lookPeriodMs) == WAIT_TIMEOUT) {
                if (shared->isOver()) return;
            }
        }
        {
            const std::lock_guard lock(shared->mutex);
            if (!shared->queue) return;
            shared->queue->push([shared, onEnd] {
                {
                    const std::lock_guard lock(shared->mutex);
                    shared->isHeard = true;
                }
                onEnd();
            });
        }
        std::this_thread::sleep_for(patience);
        const std::lock_guard lock(shared->mutex);
        if (!shared->queue || shared->isHeard) return;
        common::Logger("ProcessCheckerWatch").fatal("Nobody watches this process, and it hangs: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }).detach();
}

void ProcessCheckerWatch::stop() {
    const std::lock_guard lock(_shared->mutex);
    _shared->queue = nullptr;
}

} // namespace solvane::service
