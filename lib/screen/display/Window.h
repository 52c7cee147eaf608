#pragma once

#include <set>
#include <vector>

#include "screen/display/Region.h"

class CQDMWindow;
using CQDMWindows = std::set<CQDMWindow>;

// A window on the desktop, of whatever program.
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

// What can be seen on the desktop, menus and hints too, the topmost first.
std::vector<CQDMWindow> QDMGetDesktopWindows();

// Tells which windows are not to be seen.
class IQDMWindowFilter {
public:
    virtual ~IQDMWindowFilter() = default;
    // Adds them to the others.
    virtual bool AddFilteredWindows(CQDMWindows& windows) const = 0;
};
