#include "screen/capture/UpdateCollector.h"

#include <utility>

#include "screen/display/Utility.h"

void CQDMScreenUpdateCollector::PushUpdate(const CQDMScreenUpdate& update) {
    const int count = update.changes.changed.GetRectCount();
    _statistics.Add(CQDMScreenStat::NumberOfRawUpdates, static_cast<std::uint64_t>(count));
    if (_statistics.IsEnabled()) {
        for (int i = 0; i < count; ++i) {
            _statistics.Add(CQDMScreenStat::NumberOfPixelsInRawUpdates,
                            CQDMUtility::GetRectArea(update.changes.changed.GetRect(i)));
        }
    }
    const std::lock_guard lock(_mutex);
    _pending.flags |= update.flags;
    _pending.changes.AddSet(update.changes);
    if (update.image) _pending.image = update.image;
}

CQDMScreenUpdate CQDMScreenUpdateCollector::TakeUpdates() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_pending, {});
}
