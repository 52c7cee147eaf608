#pragma once

#include <memory>

#include "screen/display/RegionSet.h"

class CQDMImageBuffer;

// A provider's report of changes on the screen.
struct CQDMScreenUpdate {
    enum Flags : DWORD {
        DisplayChanged = 2,
        RefreshAll = 4,
        // The provider has failed.
        Failed = 8,
        SessionChangeRequested = 0x80,
        InputDesktopChanged = 0x8000,
        CompositionChanged = 0x10000,
        // The area of the scope must be determined again.
        ScopeOutdated = 0x8092,
    };

    bool IsEmpty() const { return changes.IsEmpty() && flags == 0 && !image; }

    // In desktop coordinates.
    CQDMRegionSet changes;
    CQDMMonitor monitor;
    DWORD flags = 0;
    // The present picture of the monitor, from a provider that delivers pixels.
    std::shared_ptr<CQDMImageBuffer> image;
};
