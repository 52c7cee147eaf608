#pragma once

#include "screen/display/Monitor.h"
#include "screen/display/Region.h"
#include "screen/display/Window.h"

// What a screen shows: a monitor, a part of the desktop, or single windows. A filter can hide windows.
class CQDMCaptureScope {
public:
    enum Kind { MonitorScope, RectScope, WindowScope };

    // The caller keeps the filter. Null hides nothing.
    CQDMCaptureScope(const CQDMMonitor& monitor, IQDMWindowFilter* filter);
    CQDMCaptureScope(const CQDMRect& area, IQDMWindowFilter* filter);
    CQDMCaptureScope(CQDMWindows windows, IQDMWindowFilter* filter);

    bool operator==(const CQDMCaptureScope& other) const;

    // Looks up the monitor or the windows again. If the monitor is gone, the scope changes to the primary
    // one.
    const CQDMRect& Refresh();
    // Faster than Refresh: only looks up windows again.
    void RefreshArea();

    Kind GetKind() const { return _kind; }
    const CQDMRect& GetArea() const { return _area; }
    const CQDMMonitor& GetMonitor() const { return _monitor; }
    const CQDMWindows& GetWindows() const { return _windows; }
    bool UsesWindows() const { return _kind == WindowScope || _filter; }
    bool HasExclusions() const { return _kind != WindowScope && _filter; }

    // Adds the windows to hide. Returns false for a scope of windows, which shows only its own.
    bool CollectExcludedWindows(CQDMWindows& windows) const;
    bool CollectCapturedWindows(CQDMWindows& windows) const;

    // Cuts the region to the scope. Returns false when nothing is left.
    bool ClipRegion(CQDMRegion_Win32& region) const;

    // Convert desktop coordinates to those of the picture.
    CQDMRect ToScopeRect(const CQDMRect& rect) const { return rect.MovedBy(-_area.left, -_area.top); }
    void ToScopeRegion(CQDMRegion_Win32& region) const { region.Offset(-_area.left, -_area.top); }

private:
    Kind _kind;
    CQDMRect _area;
    CQDMWindows _windows;
    CQDMMonitor _monitor;
    IQDMWindowFilter* _filter;
};
