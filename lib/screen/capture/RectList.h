#pragma once

#include "screen/display/Region.h"
#include "screen/runtime/Array.h"

// The parts of the screen that are still to be fetched.
class CQDMRectList {
public:
    CQDMRectList() = default;
    // Merges rectangles when the result is hardly larger than the two.
    explicit CQDMRectList(const CQDMRegion_Win32& region);

    // The rectangle nearest to the mouse pointer, where people look. Null when the list is empty.
    const CQDMRect* Select() const;
    void Remove(const CQDMRect& rect);
    bool IsEmpty() const { return _rects.GetCount() == 0; }

private:
    void remove(const CQDMRect* entry);

    CQDMArray<CQDMRect> _rects;
};
