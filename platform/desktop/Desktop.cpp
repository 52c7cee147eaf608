/*
 * Holds the process-wide table of windows and the message queues of its threads, and tidies both
 * when a window or thread goes. A thread's first call of ownQueue creates its queue and arms the
 * cleanup for the thread's end. ownQueue and removeWindow take no lock themselves, so their
 * callers hold the mutex.
 */
#include "platform/desktop/Desktop.h"

#include <algorithm>

#include "platform/desktop/MachineListener.h"
#include "platform/desktop/MessageDescriptor.h"
#include "processthreadsapi.h"

namespace platform {
namespace {

// Removes the windows and messages of a thread when it ends.
struct ThreadEnd {
    const DWORD thread = GetCurrentThreadId();

    ~ThreadEnd() {
        {
            auto& [mutex, classes, windows, queues] = desktop();
            const std::lock_guard lock(mutex);
            for (auto window = windows.begin(); window != windows.end();) {
                window = window->second.thread == thread ? windows.erase(window) : std::next(window);
            }
            queues.erase(thread);
        }
        listenWhileThereAreWindows();
    }
};

template <typename Messages>
void removeFor(HWND window, Messages& messages, HWND Messages::value_type::*target) {
    messages.erase(std::remove_if(messages.begin(), messages.end(),
                                  [&](const auto& message) { return message.*target == window; }),
                   messages.end());
}

} // namespace

// Never destroyed: static objects may own windows.
Desktop& desktop() {
    static auto& instance = *new Desktop;
    return instance;
}

void MessageQueue::update() {
    arrived.notify_all();
    if (!signal) return;
    auto next = MessageSignal::Never;
    // With timers due in 30 ms and 80 ms and no messages, the signal is set for 30 ms. A waiting
    // message or an overdue timer sets it to now.
    for (const auto& timer : timers) next = std::min(next, timer.due);
    const bool hasMessages = !sent.empty() || !posted.empty() || quitCode;
    signal->setTime(hasMessages || next <= std::chrono::steady_clock::now() ? MessageSignal::Now : next);
}

MessageQueue& Desktop::ownQueue() {
    static thread_local const ThreadEnd end;
    return queues[GetCurrentThreadId()];
}

// The handle must be in the table. Its entry tells which thread's queue to clear, so it is erased
// last.
void Desktop::removeWindow(HWND handle) {
    const auto window = windows.find(handle);
    auto& queue = queues[window->second.thread];
    removeFor(handle, queue.sent, &MSG::hwnd);
    removeFor(handle, queue.posted, &MSG::hwnd);
    removeFor(handle, queue.timers, &Timer::window);
    windows.erase(window);
}

} // namespace platform

int messageDescriptor() {
    const std::lock_guard lock(platform::desktop().mutex);
    auto& queue = platform::desktop().ownQueue();
    if (!queue.signal) {
        queue.signal = std::make_unique<platform::MessageSignal>();
        // Messages may have been queued before the signal existed, so its first state is worked
        // out here.
        queue.update();
    }
    return queue.signal->descriptor();
}
