#pragma once

#include "screen/grabber/WindowGrabber.h"

// Shows the desktop with all windows except the hidden ones, and what lies below these.
class CQDMMegaGrabber final : public CQDMWindowGrabber {
public:
    explicit CQDMMegaGrabber(CQDMCaptureScope& scope);

private:
    // CQDMWindowGrabber
    bool SelectWindows(Selection& windows) const override;
    bool ShowsDesktop() const override { return true; }
};
