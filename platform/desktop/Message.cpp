#include <algorithm>
#include <cctype>

#include "platform/desktop/Desktop.h"
#include "platform/desktop/MachineMessages.h"
#include "platform/system/Errors.h"
#include "winbase.h"

using namespace std::chrono_literals;
using platform::desktop;
using platform::MessageQueue;
using platform::succeeded;
using Clock = std::chrono::steady_clock;

namespace {

bool post(MessageQueue& queue, const MSG& message) {
    queue.posted.push_back(message);
    queue.update();
    return true;
}

// The messages that a caller wants.
struct Filter {
    HWND window;
    UINT first;
    UINT last;

    bool matches(HWND target, UINT message) const {
        const bool forTarget = !window || (window == ThreadMessagesOnly ? !target : window == target);
        return forTarget && ((first == 0 && last == 0) || (first <= message && message <= last));
    }
};

// Messages that were sent directly are handled first, whatever the filter.
void handleSent(std::unique_lock<std::mutex>& lock, MessageQueue& queue) {
    while (!queue.sent.empty()) {
        const MSG message = queue.sent.front();
        queue.sent.pop_front();
        lock.unlock();
        DispatchMessageW(&message);
        lock.lock();
    }
}

bool take(MessageQueue& queue, const Filter& filter, bool remove, MSG& result) {
    const auto message = std::find_if(queue.posted.begin(), queue.posted.end(), [&](const MSG& message) {
        return filter.matches(message.hwnd, message.message);
    });
    if (message != queue.posted.end()) {
        result = *message;
        if (remove) queue.posted.erase(message);
        return true;
    }

    // WM_QUIT comes before timers: a timer that is always due would keep the thread from ending. No filter
    // applies to it.
    if (queue.quitCode && queue.posted.empty()) {
        result = {nullptr, WM_QUIT, static_cast<WPARAM>(*queue.quitCode), 0};
        if (remove) queue.quitCode.reset();
        return true;
    }

    // Takes the timer that has waited longest, so that a fast one can't block the others.
    const auto now = Clock::now();
    platform::Timer* next = nullptr;
    for (auto& timer : queue.timers) {
        if (timer.due > now || !filter.matches(timer.window, WM_TIMER)) continue;
        if (!next || timer.due < next->due) next = &timer;
    }
    if (!next) return false;
    result = {next->window, WM_TIMER, next->id, 0};
    if (remove) next->due = now + next->period;
    return true;
}

// Returns false when there is no such timer.
bool removeTimer(MessageQueue& queue, HWND window, UINT_PTR id) {
    const auto timer =
        std::find_if(queue.timers.begin(), queue.timers.end(),
                     [&](const platform::Timer& timer) { return timer.window == window && timer.id == id; });
    if (timer == queue.timers.end()) return false;
    queue.timers.erase(timer);
    return true;
}

// Returns null and sets the last error when there is no such window.
MessageQueue* queueOf(HWND handle) {
    const auto window = desktop().windows.find(handle);
    if (window != desktop().windows.end()) return &desktop().queues[window->second.thread];
    SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return nullptr;
}

} // namespace

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const std::lock_guard lock(desktop().mutex);
    auto* const queue = queueOf(window);
    return queue && post(*queue, {window, message, wParam, lParam});
}

BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam) {
    {
        const std::lock_guard lock(desktop().mutex);
        const auto queue = desktop().queues.find(thread);
        if (queue != desktop().queues.end()) return post(queue->second, {nullptr, message, wParam, lParam});
    }
    return platform::postToThread(thread, message, wParam, lParam) || succeeded(ERROR_INVALID_THREAD_ID);
}

void PostQuitMessage(int exitCode) {
    const std::lock_guard lock(desktop().mutex);
    auto& queue = desktop().ownQueue();
    queue.quitCode = exitCode;
    queue.update();
}

// The number is a hash of the name, so all processes get the same one without asking. It is never a number of
// Windows' own messages.
UINT RegisterWindowMessageA(LPCSTR name) {
    constexpr UINT basis = 2166136261, prime = 16777619;
    UINT hash = basis;
    for (const char* character = name; *character; ++character) {
        hash = (hash ^ static_cast<unsigned char>(std::tolower(*character))) * prime;
    }
    return hash | 0x80000000;
}

BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    std::unique_lock lock(desktop().mutex);
    auto& queue = desktop().ownQueue();
    handleSent(lock, queue);
    const bool isThere = take(queue, {window, first, last}, remove & PM_REMOVE, *message);
    const bool isForAll = !window && first == 0 && last == 0;
    if (!isThere && isForAll) queue.update();
    return isThere;
}

BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last) {
    std::unique_lock lock(desktop().mutex);
    auto& queue = desktop().ownQueue();
    const Filter filter{window, first, last};
    while (true) {
        if (window && window != ThreadMessagesOnly && desktop().windows.count(window) == 0) {
            SetLastError(ERROR_INVALID_WINDOW_HANDLE);
            return -1;
        }
        handleSent(lock, queue);
        if (take(queue, filter, true, *message)) return message->message != WM_QUIT;

        // A day means that there is no timer.
        auto next = Clock::now() + 24h;
        for (const auto& timer : queue.timers) {
            if (filter.matches(timer.window, WM_TIMER)) next = std::min(next, timer.due);
        }
        queue.arrived.wait_until(lock, next);
    }
}

// There is no keyboard input here that could become characters.
BOOL TranslateMessage(const MSG*) {
    return FALSE;
}

LRESULT DispatchMessageW(const MSG* message) {
    WNDPROC procedure;
    {
        const std::lock_guard lock(desktop().mutex);
        const auto window = desktop().windows.find(message->hwnd);
        if (window == desktop().windows.end()) return 0;
        procedure = window->second.procedure;
    }
    return procedure(message->hwnd, message->message, message->wParam, message->lParam);
}

UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, void* procedure) {
    if (procedure) return succeeded(ERROR_INVALID_PARAMETER);
    const std::lock_guard lock(desktop().mutex);
    auto* const queue = queueOf(window);
    if (!queue) return 0;
    removeTimer(*queue, window, id);
    const std::chrono::milliseconds period(milliseconds);
    queue->timers.push_back({window, id, period, Clock::now() + period});
    queue->update();
    return id;
}

BOOL KillTimer(HWND window, UINT_PTR id) {
    const std::lock_guard lock(desktop().mutex);
    auto* const queue = queueOf(window);
    if (!queue) return FALSE;
    if (!removeTimer(*queue, window, id)) return succeeded(ERROR_INVALID_PARAMETER);
    queue->update();
    return TRUE;
}
