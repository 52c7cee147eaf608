#pragma once

#include <optional>

#include "screen/display/Desktop.h"

// Moves a thread to the visible desktop at each call. Used by that thread only.
class CQDMInputDesktopSwitcher : private TQDMLogFacilityW<CQDMInputDesktopSwitcher> {
public:
    CQDMInputDesktopSwitcher() : TQDMLogFacilityW("InputDesktopSwitcher") {}

    // Returns true when the thread has changed to another desktop, or has lost its own.
    bool SwitchToInputDesktop();
    // Empty when the desktop can't be opened.
    const std::wstring& GetCurrentDesktopName() const { return _name; }

private:
    std::optional<CQDMDesktop> _desktop;
    std::wstring _name;
    bool _isFailureReported = false;
};
