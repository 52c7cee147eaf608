#include "screen/display/CaptureScope.h"

#include <utility>

namespace {

CQDMRect unionOf(const CQDMWindows& windows) {
    CQDMRect all;
    for (const auto& window : windows) {
        CQDMRect rect;
        if (!GetWindowRect(window.GetHandle(), &rect) || rect.IsEmpty()) continue;
        all = all.IsEmpty() ? rect : CQDMRect::Union(all, rect, false);
    }
    return all;
}

} // namespace

CQDMCaptureScope::CQDMCaptureScope(const CQDMMonitor& monitor, IQDMWindowFilter* filter)
    : _kind(MonitorScope), _monitor(monitor), _filter(filter) {
    Refresh();
}

CQDMCaptureScope::CQDMCaptureScope(const CQDMRect& area, IQDMWindowFilter* filter)
    : _kind(RectScope), _area(area), _filter(filter) {
    Refresh();
}

CQDMCaptureScope::CQDMCaptureScope(CQDMWindows windows, IQDMWindowFilter* filter)
    : _kind(WindowScope), _windows(std::move(windows)), _filter(filter) {
    Refresh();
}

bool CQDMCaptureScope::operator==(const CQDMCaptureScope& other) const {
    if (_kind != other._kind || _filter != other._filter) return false;
    if (_kind == MonitorScope) return _monitor == other._monitor;
    return _area == other._area && _windows == other._windows;
}

const CQDMRect& CQDMCaptureScope::Refresh() {
    if (_kind != MonitorScope) {
        _monitor = QDMGetVirtualMonitor();
    } else if (!_monitor.Refresh()) {
        _monitor = QDMGetPrimaryMonitor();
    }
    if (_kind == MonitorScope) _area = _monitor.rect;
    RefreshArea();
    return _area;
}

void CQDMCaptureScope::RefreshArea() {
    if (_kind == WindowScope) _area = unionOf(_windows);
}

bool CQDMCaptureScope::CollectExcludedWindows(CQDMWindows& windows) const {
    if (_kind == WindowScope) return false;
    return !_filter || _filter->AddFilteredWindows(windows);
}

bool CQDMCaptureScope::CollectCapturedWindows(CQDMWindows& windows) const {
    if (_kind != WindowScope) return false;
    windows.insert(_windows.begin(), _windows.end());
    return !_filter || _filter->AddFilteredWindows(windows);
}

bool CQDMCaptureScope::ClipRegion(CQDMRegion_Win32& region) const {
    region.Intersect(CQDMRegion_Win32(_area));
    return !region.IsEmpty();
}
