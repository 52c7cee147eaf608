#include "screen/providers/ScreenUpdateProvider.h"

void CQDMScreenUpdateProvider::Subscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) {
    const std::lock_guard lock(_mutex);
    _collectors[monitor].insert(&collector);
}

bool CQDMScreenUpdateProvider::Unsubscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) {
    const std::lock_guard lock(_mutex);
    const auto entry = _collectors.find(monitor);
    if (entry == _collectors.end() || entry->second.erase(&collector) == 0) return false;
    if (entry->second.empty()) _collectors.erase(entry);
    return true;
}

void CQDMScreenUpdateProvider::Poll(const CQDMMonitor& monitor) {
    Notify(CollectUpdate(monitor));
}

void CQDMScreenUpdateProvider::Notify(const CQDMScreenUpdate& update) {
    if (update.IsEmpty()) return;
    const std::lock_guard lock(_mutex);
    for (const auto& [monitor, collectors] : _collectors) {
        if (monitor != update.monitor && !monitor.IsWholeDesktop() && !update.monitor.IsWholeDesktop()) {
            continue;
        }
        for (auto* const collector : collectors) collector->PushUpdate(update);
    }
}
