#include "screen/grabber/ScreenFilter.h"

namespace {

// A window that has moved away is still to be seen at its old place until the program below has painted that,
// and so is one that another has just covered.
constexpr auto paintingTime = std::chrono::seconds(1);

} // namespace

bool CQDMScreenFilterBitBltImpl::findWindows(Places& places) const {
    CQDMWindows windows;
    if (!_grabber.GetCaptureScope().CollectExcludedWindows(windows)) {
        Log(QDMLogLevel::Error, "Error while getting filtered windows!");
        return false;
    }
    for (const auto& window : windows)
        places.emplace(window, Place{window.GetVisualRect(), window.GetVisibleRegion()});
    return true;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::PrepareGrab(const CQDMRect&) {
    Places places;
    if (!findWindows(places)) return QDMGrabResult::Failed;
    const auto now = Clock::now();
    while (!_trails.empty() && _trails.front().end < now) _trails.pop_front();
    for (const auto& [window, former] : _places) {
        const auto place = places.find(window);
        if (former.rect.IsEmpty()) continue;
        if (place == places.end()) {
            // One that has closed leaves its pixels as well. Others may be seen from now on.
            if (!IsWindowVisible(window.GetHandle())) {
                _trails.push_back({now + paintingTime, CQDMRegion_Win32(former.rect)});
            }
            continue;
        }
        if (place->second == former) continue;
        const auto& rect = place->second.rect;
        _trails.push_back({now + paintingTime,
                           rect == former.rect ? former.visible
                                               : CQDMRegion_Win32(CQDMRect::Union(former.rect, rect, true))});
    }
    _places = std::move(places);
    return QDMGrabResult::Done;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::ApplyFilter(const CQDMRect&) {
    Places places;
    // Where a window was during the grab is known only if it has not moved.
    if (!findWindows(places) || places != _places) return QDMGrabResult::Failed;
    CQDMRegion_Win32 region;
    for (const auto& [window, place] : places) region.Union(place.visible);
    for (const auto& trail : _trails) region.Union(trail.region);
    _grabber.GetCaptureScope().ToScopeRegion(region);
    _grabber.GetGrabbedRegion() = region;
    return QDMGrabResult::Done;
}
