#pragma once

#include <pixman.h>

#include "screen/runtime/Rect.h"

// A set of pixels of the desktop.
class CQDMRegion_Win32 {
public:
    CQDMRegion_Win32();
    explicit CQDMRegion_Win32(const CQDMRect& rect);
    CQDMRegion_Win32(const CQDMRegion_Win32& other);
    CQDMRegion_Win32& operator=(const CQDMRegion_Win32& other);
    ~CQDMRegion_Win32();

    void SetEmpty();
    // Changes this region. Returns false when there was no memory for the result.
    bool Union(const CQDMRegion_Win32& other);
    bool Intersect(const CQDMRegion_Win32& other);
    bool Subtract(const CQDMRegion_Win32& other);
    void Offset(int x, int y);

    bool IsEmpty() const;
    CQDMRect GetBounds() const;
    int GetRectCount() const;
    // Returns an empty rectangle after the last one.
    CQDMRect GetRect(int index) const;

    bool operator==(const CQDMRegion_Win32& other) const;
    bool operator!=(const CQDMRegion_Win32& other) const { return !(*this == other); }

private:
    // Mutable, since the library's reading functions take a pointer to non-const.
    mutable pixman_region32_t _region;
};
