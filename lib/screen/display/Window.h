#pragma once

#include <set>
#include <vector>

#include "screen/display/Region.h"

class CQDMWindow;
using CQDMWindows = std::set<CQDMWindow>;

// A window of any program on the desktop.
class CQDMWindow {
public:
    explicit CQDMWindow(HWND handle) : _handle(handle) {}

    HWND GetHandle() const { return _handle; }

    bool operator<(const CQDMWindow& other) const {
        return reinterpret_cast<ULONG_PTR>(_handle) < reinterpret_cast<ULONG_PTR>(other._handle);
    }
    bool operator==(const CQDMWindow& other) const { return _handle == other._handle; }

private:
    HWND _handle;
};

// All visible windows with menus and tooltips, the topmost first.
std::vector<CQDMWindow> QDMGetDesktopWindows();

// Decides which windows are hidden.
class IQDMWindowFilter {
public:
    virtual ~IQDMWindowFilter() = default;
    // Adds the hidden windows to the list.
    virtual bool AddFilteredWindows(CQDMWindows& windows) const = 0;
};
