#include "screen/providers/ScreenUpdateProvider.h"

#include <shared_mutex>

void CQDMScreenUpdateProvider::Subscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) {
    const std::lock_guard lock(_lock);
    _collectors[monitor].insert(&collector);
}

bool CQDMScreenUpdateProvider::Unsubscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) {
    const std::lock_guard lock(_lock);
    auto* const subscribed = _collectors.Find(monitor);
    if (!subscribed || subscribed->erase(&collector) == 0) return false;
    if (subscribed->empty()) _collectors.Remove(monitor);
    return true;
}

void CQDMScreenUpdateProvider::Poll(const CQDMMonitor& monitor) {
    Notify(CollectUpdate(monitor));
}

void CQDMScreenUpdateProvider::Notify(const CQDMScreenUpdate& update) {
    if (update.IsEmpty()) return;
    const std::shared_lock lock(_lock);
    _collectors.ForEach([&](const CQDMMonitor& monitor, const auto& subscribed) {
        if (monitor != update.monitor && !monitor.IsWholeDesktop() && !update.monitor.IsWholeDesktop())
            return;
        for (auto* const collector : subscribed) collector->PushUpdate(update);
    });
}
