#pragma once

#include <memory>

#include "screen/capture/ImageBuffer.h"
#include "screen/display/RegionSet.h"

// What a screen hands out: a picture, and what is new in it.
struct CQDMFrame {
    enum Flags : DWORD {
        // The picture has another size or format than the last one.
        Recreated = 1,
        PaletteChanged = 2,
        SessionChangeRequested = 4,
        InputDesktopChanged = 8,
        // There is more already.
        MorePending = 0x10,
    };

    // All in the picture's own coordinates.
    CQDMRegionSet changes;
    std::shared_ptr<CQDMImageBuffer> image;
    DWORD flags = 0;
};

// What a provider's flags say to whoever gets the picture.
DWORD QDMToFrameFlags(DWORD updateFlags);
