#pragma once

#include "screen/capture/IQDMScreen.h"

namespace rc {

// How the second road to the picture is taken, and which windows one sees on it.
struct CaptureOptions {
    bool choosesWindows() const { return shared || hidden; }

    DWORD providers = QDMFullscreenUpdatedProvider;
    QDMGrabber grabber = QDMGrabber::BitBlt;
    // To be switched off meanwhile, see QDMVisualEffect.
    DWORD effects = 0;
    // Both are the caller's, and asked for every picture, since programs open windows at any time. Without
    // the first one everything is shown, with it nothing else. What the second one names is hidden, shared or
    // not.
    const IQDMWindowFilter* shared = nullptr;
    const IQDMWindowFilter* hidden = nullptr;
};

} // namespace rc
