#pragma once

#include <utility>
#include <vector>

#include "screen/display/CaptureScope.h"

// A part of the screen that has moved to another place.
struct CQDMMove {
    // The distance from the old place to the new one.
    int x = 0;
    int y = 0;
    // The new place.
    CQDMRegion_Win32 region;

    bool IsTrivial() const { return (x == 0 && y == 0) || region.IsEmpty(); }
};

// The changes on the screen since an earlier picture: changed parts, and parts that have only moved.
class CQDMRegionSet {
public:
    CQDMRegionSet() = default;
    CQDMRegionSet(CQDMRegion_Win32 all) : changed(std::move(all)) {}

    // Call these in the order of events. A move can include parts that have changed before.
    void AddMove(const CQDMMove& move);
    void AddSet(const CQDMRegionSet& other);
    void Clear();

    bool IsEmpty() const { return changed.IsEmpty() && _moves.empty(); }
    // All parts that look different now.
    CQDMRegion_Win32 GetTotalRegion() const;
    const std::vector<CQDMMove>& GetMoves() const { return _moves; }
    // The same changes in the coordinates of the scope's picture.
    CQDMRegionSet InScope(const CQDMCaptureScope& scope) const;

    CQDMRegion_Win32 changed;

private:
    void add(const std::vector<CQDMMove>& moves);

    std::vector<CQDMMove> _moves;
};
