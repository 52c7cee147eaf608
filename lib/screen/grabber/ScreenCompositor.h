#pragma once

#include "screen/grabber/WindowGrabber.h"

// Shows only the windows of the scope.
class CQDMScreenCompositor final : public CQDMWindowGrabber {
public:
    explicit CQDMScreenCompositor(CQDMCaptureScope& scope);

private:
    // CQDMWindowGrabber
    bool SelectWindows(Selection& windows) const override;
    bool ShowsDesktop() const override { return false; }
};
