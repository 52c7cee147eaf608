#pragma once

#include <cstdint>
#include <vector>

#include "wingdi.h"

// The mouse pointer at one moment.
struct CQDMCursor {
    // False when the system does not tell. Then it is as it was.
    bool Capture();
    // Whether people see the same.
    bool IsSame(const CQDMCursor& other) const;

    bool isVisible = false;
    // The place in the picture that points.
    POINT hotspot{};
    // 32 bits for each pixel, blue first, with transparency; from the top.
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::vector<std::uint8_t> pixels;
};

// Far away from everything when it can't be found out.
POINT QDMGetCursorPosition();
