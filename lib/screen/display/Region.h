#pragma once

#include <pixman.h>

#include "screen/runtime/Rect.h"

// Any set of the desktop's pixels.
class CQDMRegion_Win32 {
public:
    CQDMRegion_Win32();
    explicit CQDMRegion_Win32(const CQDMRect& rect);
    CQDMRegion_Win32(const CQDMRegion_Win32& other);
    CQDMRegion_Win32& operator=(const CQDMRegion_Win32& other);
    ~CQDMRegion_Win32();

    void SetEmpty();
    // In place. False when there was no memory for the result.
    bool Union(const CQDMRegion_Win32& other);
    bool Intersect(const CQDMRegion_Win32& other);
    bool Subtract(const CQDMRegion_Win32& other);
    void Offset(int x, int y);

    bool IsEmpty() const;
    CQDMRect GetBounds() const;
    int GetRectCount() const;
    // All zeros beyond the last one.
    CQDMRect GetRect(int index) const;

    bool operator==(const CQDMRegion_Win32& other) const;
    bool operator!=(const CQDMRegion_Win32& other) const { return !(*this == other); }

private:
    // Its functions do not change what they read, but want it changeable.
    mutable pixman_region32_t _region;
};
