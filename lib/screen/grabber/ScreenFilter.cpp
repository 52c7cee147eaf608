#include "screen/grabber/ScreenFilter.h"

bool CQDMScreenFilterBitBltImpl::findWindows(CQDMRegion_Win32& region) const {
    CQDMWindows windows;
    if (!_grabber.GetCaptureScope().CollectExcludedWindows(windows)) {
        Log(QDMLogLevel::Error, "Error while getting filtered windows!");
        return false;
    }
    region.SetEmpty();
    for (const auto& window : windows) region.Union(window.GetVisibleRegion());
    return true;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::PrepareGrab(const CQDMRect&) {
    return findWindows(_region) ? QDMGrabResult::Done : QDMGrabResult::Failed;
}

QDMGrabResult CQDMScreenFilterBitBltImpl::ApplyFilter(const CQDMRect&) {
    CQDMRegion_Win32 region;
    // Where a window was during the grab is known only if it has not moved.
    if (!findWindows(region) || region != _region) return QDMGrabResult::Failed;
    _grabber.GetCaptureScope().ToScopeRegion(region);
    _grabber.GetGrabbedRegion() = region;
    return QDMGrabResult::Done;
}
