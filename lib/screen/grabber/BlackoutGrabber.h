#pragma once

#include "screen/grabber/WindowGrabber.h"

// Shows what the screen shows, with a black place for each hidden window. A copy of the screen would not do:
// there a window that has moved or closed is to be seen until the programs below have painted.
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
