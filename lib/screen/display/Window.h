#pragma once

#include <set>

#include "screen/runtime/Rect.h"

// A window on the desktop, of whatever program.
class CQDMWindow {
public:
    explicit CQDMWindow(HWND handle) : _handle(handle) {}

    HWND GetHandle() const { return _handle; }
    // Its place on the desktop, with the frame. Empty while nobody can see it.
    CQDMRect GetVisualRect() const;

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
