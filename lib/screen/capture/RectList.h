#pragma once

#include "screen/display/Region.h"
#include "screen/runtime/Array.h"

// What is still to be fetched from the screen, in pieces that are worth a fetch of their own.
class CQDMRectList {
public:
    CQDMRectList() = default;
    // Pieces whose common rectangle is hardly larger than both become one.
    explicit CQDMRectList(const CQDMRegion_Win32& region);

    // The one nearest to the mouse, where people look; null when there is none.
    const CQDMRect* Select() const;
    void Remove(const CQDMRect& rect);
    bool IsEmpty() const { return _rects.GetCount() == 0; }

private:
    void remove(const CQDMRect* entry);

    CQDMArray<CQDMRect> _rects;
};
