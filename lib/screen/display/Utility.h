#pragma once

#include <cstdint>

#include "screen/runtime/Rect.h"

// Functions about the display that several parts of the library use.
class CQDMUtility {
public:
    // Whether Windows keeps a picture of each window and composes the screen from them.
    static bool IsDwmCompositionEnabled();
    // A device context to read pixels from. Without such a device, that of the whole desktop. The caller must
    // delete it.
    static HDC CreateDisplayDC(LPCWSTR driver, LPCWSTR device);
    // The scale that the user has chosen, or 0 without a choice.
    static DWORD GetAppliedDpi();

    // The area in pixels.
    static std::uint64_t GetRectArea(const CQDMRect& rect);
};
