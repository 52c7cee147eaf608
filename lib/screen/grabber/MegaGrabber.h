#pragma once

#include "screen/grabber/WindowGrabber.h"

// Shows the desktop and all its windows but the hidden ones. Where these are, one sees what lies beneath.
class CQDMMegaGrabber final : public CQDMWindowGrabber {
public:
    explicit CQDMMegaGrabber(CQDMCaptureScope& scope);

private:
    // CQDMWindowGrabber
    bool SelectWindows(Selection& windows) const override;
    bool ShowsDesktop() const override { return true; }
};
