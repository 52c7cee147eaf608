#pragma once

#include "screen/grabber/WindowGrabber.h"

// Shows the screen with a black area for each hidden window. It draws the other windows one by one: in a copy
// of the screen, a hidden window that has just moved or closed would still be visible until the programs
// below have painted.
class CQDMBlackoutGrabber final : public CQDMWindowGrabber {
public:
    explicit CQDMBlackoutGrabber(CQDMCaptureScope& scope) : CQDMWindowGrabber(scope) {}

private:
    // CQDMWindowGrabber
    bool SelectWindows(Selection& windows) const override {
        return GetCaptureScope().CollectExcludedWindows(windows.covered);
    }
    bool ShowsDesktop() const override { return true; }
};
