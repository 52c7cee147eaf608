#pragma once

#include <optional>

#include "screen/display/Desktop.h"

// Keeps a thread on the desktop that has the screen, whenever it is asked to. For that thread only.
class CQDMInputDesktopSwitcher : private TQDMLogFacilityW<CQDMInputDesktopSwitcher> {
public:
    CQDMInputDesktopSwitcher() : TQDMLogFacilityW("InputDesktopSwitcher") {}

    // Whether the thread is on another desktop now, or has lost the one that it had.
    bool SwitchToInputDesktop();
    // Empty when it can't be reached.
    const std::wstring& GetCurrentDesktopName() const { return _name; }

private:
    std::optional<CQDMDesktop> _desktop;
    std::wstring _name;
    bool _isFailureReported = false;
};
