#pragma once

#include <cstdint>

#include "screen/runtime/Rect.h"

// What several parts of the library ask of the display.
class CQDMUtility {
public:
    // Whether the system keeps each window's picture and puts the screen together from them.
    static bool IsDwmCompositionEnabled();
    // To read pixels from. The whole desktop's when there is no such device; the caller deletes it.
    static HDC CreateDisplayDC(LPCWSTR driver, LPCWSTR device);
    // How large the user wants everything to be; 0 while nobody has chosen.
    static DWORD GetAppliedDpi();

    // In pixels.
    static std::uint64_t GetRectArea(const CQDMRect& rect);
};
