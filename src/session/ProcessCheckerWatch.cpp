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

} // namespace

// The thread sleeps for as long as the process checker lives, and may outlive the object.
struct ProcessCheckerWatch::Shared {
    std::mutex mutex;
    // Null when the watch is over.
    common::ITaskQueue* queue;
    bool isHeard = false;
};

ProcessCheckerWatch::ProcessCheckerWatch(DWORD processId, common::ITaskQueue& queue,
                                         std::function<void()> onEnd)
    : _shared(std::make_shared<Shared>()) {
    _shared->queue = &queue;
    if (processId == 0) return;
    std::thread([processId, onEnd = std::move(onEnd), shared = _shared] {
        {
            const common::ScopedHandle process(OpenProcess(SYNCHRONIZE, FALSE, processId));
            if (process.isValid()) WaitForSingleObject(process.get(), INFINITE);
        }
        {
            const std::lock_guard lock(shared->mutex);
            if (!shared->queue) return;
            shared->queue->push([shared, onEnd](bool&, std::uint32_t) {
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
