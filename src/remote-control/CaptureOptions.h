#pragma once

#include "screen/capture/IQDMScreen.h"

namespace rc {

// Options for the fallback capturer.
struct CaptureOptions {
    bool choosesWindows() const { return shared || hidden; }

    DWORD providers = QDMFullscreenUpdatedProvider;
    QDMGrabber grabber = QDMGrabber::BitBlt;
    // The effects to switch off during the capture, see QDMVisualEffect.
    DWORD effects = 0;
    // The caller keeps both filters. They are called for each picture, since windows can open at any time.
    // With `shared`, only its windows are visible. The windows of `hidden` are never visible.
    const IQDMWindowFilter* shared = nullptr;
    const IQDMWindowFilter* hidden = nullptr;
};

} // namespace rc
