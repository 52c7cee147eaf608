#pragma once

#include <memory>

#include "screen/capture/ImageBuffer.h"
#include "screen/display/RegionSet.h"

// A picture of the screen, and what has changed in it.
struct CQDMFrame {
    enum Flags : DWORD {
        // The picture has another size or format than the last one.
        Recreated = 1,
        PaletteChanged = 2,
        SessionChangeRequested = 4,
        InputDesktopChanged = 8,
        // The next frame is already waiting.
        MorePending = 0x10,
    };

    // In the coordinates of the picture.
    CQDMRegionSet changes;
    std::shared_ptr<CQDMImageBuffer> image;
    DWORD flags = 0;
};

// Translates the flags of a provider's update into flags of a frame.
DWORD QDMToFrameFlags(DWORD updateFlags);
