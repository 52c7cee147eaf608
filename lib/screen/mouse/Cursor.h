#pragma once

#include <cstdint>
#include <vector>

#include "wingdi.h"

// The mouse pointer at one moment.
struct CQDMCursor {
    // Returns false when Windows gives no answer. The object is then unchanged.
    bool Capture();
    // Whether both look the same.
    bool IsSame(const CQDMCursor& other) const;

    bool isVisible = false;
    // The pixel that marks the place.
    POINT hotspot{};
    // 32 bits for each pixel, with blue first and transparency. The first row is the top.
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::vector<std::uint8_t> pixels;
};

// Returns a place far outside of the desktop when the position is unknown.
POINT QDMGetCursorPosition();
