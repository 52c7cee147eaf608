#pragma once

#include <set>

#include "screen/display/Region.h"

// A window on the desktop, of whatever program.
class CQDMWindow {
public:
    explicit CQDMWindow(HWND handle) : _handle(handle) {}

    HWND GetHandle() const { return _handle; }
    // What one sees of it, on the desktop.
    CQDMRegion_Win32 GetVisibleRegion() const;

    bool operator<(const CQDMWindow& other) const {
        return reinterpret_cast<ULONG_PTR>(_handle) < reinterpret_cast<ULONG_PTR>(other._handle);
    }
    bool operator==(const CQDMWindow& other) const { return _handle == other._handle; }

private:
    HWND _handle;
};

using CQDMWindows = std::set<CQDMWindow>;

// Tells which windows are not to be seen.
class IQDMWindowFilter {
public:
    virtual ~IQDMWindowFilter() = default;
    // Adds them to the others.
    virtual bool AddFilteredWindows(CQDMWindows& windows) const = 0;
};
