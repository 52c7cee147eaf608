#pragma once

#include <memory>

#include "screen/display/RegionSet.h"

class CQDMImageBuffer;

// What a provider has learnt of the screen.
struct CQDMScreenUpdate {
    enum Flags : DWORD {
        DisplayChanged = 2,
        RefreshAll = 4,
        // The provider could not do its work.
        Failed = 8,
        SessionChangeRequested = 0x80,
        InputDesktopChanged = 0x8000,
        CompositionChanged = 0x10000,
        // Where to look for the screen has to be found out anew.
        ScopeOutdated = 0x8092,
    };

    bool IsEmpty() const { return changes.IsEmpty() && flags == 0 && !image; }

    // On the desktop.
    CQDMRegionSet changes;
    CQDMMonitor monitor;
    DWORD flags = 0;
    // Of the monitor as it is now, from a provider that has the pixels too.
    std::shared_ptr<CQDMImageBuffer> image;
};
