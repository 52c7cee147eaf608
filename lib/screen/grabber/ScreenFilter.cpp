#include "screen/grabber/ScreenFilter.h"

namespace {

// A window that has moved away is still to be seen at its old place until the program below has painted that.
constexpr auto paintingTime = std::chrono::seconds(1);

} // namespace

bool CQDMScreenFilterBitBltImpl::findWindows(Places& places) const {
    CQDMWindows windows;
    if (!_grabber.GetCaptureScope().CollectExcludedWindows(windows)) {
        Log(QDMLogLevel::Error, "Error while getting filtered windows!");
        return false;
    }
    for (const auto& window : windows) places.emplace(window, window.GetVisualRect());
    return true;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::PrepareGrab(const CQDMRect&) {
    Places places;
    if (!findWindows(places)) return QDMGrabResult::Failed;
    const auto now = Clock::now();
    while (!_trails.empty() && _trails.front().end < now) _trails.pop_front();
    for (const auto& [window, former] : _places) {
        const auto place = places.find(window);
        if (place == places.end() || place->second == former || former.IsEmpty()) continue;
        _trails.push_back({now + paintingTime, CQDMRect::Union(former, place->second, true)});
    }
    _places = std::move(places);
    return QDMGrabResult::Done;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::ApplyFilter(const CQDMRect&) {
    Places places;
    // Where a window was during the grab is known only if it has not moved.
    if (!findWindows(places) || places != _places) return QDMGrabResult::Failed;
    CQDMRegion_Win32 region;
    for (const auto& [window, place] : places) region.Union(CQDMRegion_Win32(place));
    for (const auto& trail : _trails) region.Union(CQDMRegion_Win32(trail.rect));
    _grabber.GetCaptureScope().ToScopeRegion(region);
    _grabber.GetGrabbedRegion() = region;
    return QDMGrabResult::Done;
}
