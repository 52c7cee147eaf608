#pragma once

#include <utility>
#include <vector>

#include "screen/display/CaptureScope.h"

// What is at a place now was elsewhere before.
struct CQDMMove {
    // From the old place to the new one.
    int x = 0;
    int y = 0;
    // The new one.
    CQDMRegion_Win32 region;

    bool IsTrivial() const { return (x == 0 && y == 0) || region.IsEmpty(); }
};

// What has changed on the screen since a former picture: places with something new, and others whose contents
// that picture had elsewhere.
class CQDMRegionSet {
public:
    CQDMRegionSet() = default;
    CQDMRegionSet(CQDMRegion_Win32 all) : changed(std::move(all)) {}

    // Both have happened after all that is known. What they take from a place that has changed before comes
    // from where that had it.
    void AddMove(const CQDMMove& move);
    void AddSet(const CQDMRegionSet& other);
    void Clear();

    bool IsEmpty() const { return changed.IsEmpty() && _moves.empty(); }
    // All places that look another way than before.
    CQDMRegion_Win32 GetTotalRegion() const;
    const std::vector<CQDMMove>& GetMoves() const { return _moves; }
    // As the scope's picture has it.
    CQDMRegionSet InScope(const CQDMCaptureScope& scope) const;

    CQDMRegion_Win32 changed;

private:
    void add(const std::vector<CQDMMove>& moves);

    std::vector<CQDMMove> _moves;
};
