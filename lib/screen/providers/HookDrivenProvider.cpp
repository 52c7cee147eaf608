#include "screen/providers/HookDrivenProvider.h"

#include <utility>

void CQDMHookDrivenProvider::AddRect(const CQDMRect& rect) {
    const std::lock_guard lock(_pendingMutex);
    _pending.changes.changed.Union(CQDMRegion_Win32(rect));
    _changed.notify_all();
}

void CQDMHookDrivenProvider::AddFlags(DWORD flags) {
    const std::lock_guard lock(_pendingMutex);
    _pending.flags |= flags;
    _changed.notify_all();
}

CQDMScreenUpdate CQDMHookDrivenProvider::CollectUpdate(const CQDMMonitor&) {
    const std::lock_guard lock(_pendingMutex);
    return takePending();
}

// Later changes belong to the next update. Call this under the lock.
CQDMScreenUpdate CQDMHookDrivenProvider::takePending() {
    auto update = std::exchange(_pending, {});
    update.monitor.flags = CQDMMonitor::Valid | CQDMMonitor::WholeDesktop;
    return update;
}

void CQDMHookDrivenProvider::Run() {
    using Clock = std::chrono::steady_clock;
    std::unique_lock lock(_pendingMutex);
    const auto hasWork = [this] { return _isStopping || !_pending.IsEmpty(); };
    auto next = Clock::now() + _interval;
    while (true) {
        if (_interval.count() > 0) {
            _changed.wait_until(lock, next, hasWork);
        } else {
            _changed.wait(lock, hasWork);
        }
        if (_isStopping) return;
        const auto update = takePending();
        lock.unlock();
        Notify(update);
        if (_interval.count() > 0 && Clock::now() >= next) {
            OnInterval();
            next = Clock::now() + _interval;
        }
        lock.lock();
    }
}

void CQDMHookDrivenProvider::RequestStop() {
    const std::lock_guard lock(_pendingMutex);
    _isStopping = true;
    _changed.notify_all();
}
