#include "screen/grabber/ScreenFilter.h"

namespace {

// A window that has moved away is still to be seen at its old place until the program below has painted that,
// and so is one that another has just covered.
constexpr auto paintingTime = std::chrono::seconds(1);

} // namespace

bool CQDMScreenFilterBitBltImpl::findWindows(Places& places) {
    CQDMWindows windows;
    if (!_grabber.GetCaptureScope().CollectExcludedWindows(windows)) {
        Log(QDMLogLevel::Error, "Error while getting filtered windows!");
        return false;
    }
    for (const auto& window : windows) {
        const Place place{window.GetVisualRect(), window.GetVisibleRegion()};
        // It may have been anywhere since the last time, and back.
        CQDMRect way;
        if (GetUpdateRect(window.GetHandle(), &way, FALSE) && way != place.rect) {
            _trails.push_back({Clock::now() + paintingTime, CQDMRegion_Win32(way)});
        }
        places.emplace(window, place);
    }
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
        if (!(place->second == former)) _trails.push_back({now + paintingTime, former.visible});
    }
    _places = std::move(places);
    return QDMGrabResult::Done;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::ApplyFilter(const CQDMRect&) {
    Places places;
    const auto trails = _trails.size();
    // Where a window was during the grab is known only if it has not moved.
    if (!findWindows(places) || places != _places || _trails.size() != trails) return QDMGrabResult::Failed;
    CQDMRegion_Win32 region;
    for (const auto& [window, place] : places) region.Union(place.visible);
    for (const auto& trail : _trails) region.Union(trail.region);
    _grabber.GetCaptureScope().ToScopeRegion(region);
    _grabber.GetGrabbedRegion() = region;
    return QDMGrabResult::Done;
}
