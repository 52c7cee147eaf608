#pragma once

#include <vector>

#include "screen/display/Region.h"

// Divides a picture into bands of a few lines, and hands them out in a mixed order, so that no pattern is
// visible. A new round goes on where the last one has ended.
class CQDMScanlineEnum {
public:
    explicit CQDMScanlineEnum(LONG step) : _step(step) {}

    // Starts again, with a picture of this area.
    void Reset(const CQDMRect& area);

    // Starts a round with a tenth of all bands.
    void BeginRound();
    // Returns an empty rectangle when the round is over.
    CQDMRect NextBand();
    // Leaves these lines out for the rest of the round.
    void MarkChanged(const CQDMRect& rect);
    // Leaves out all remaining lines.
    void EndRound() { _budget = 0; }

private:
    const LONG _step;
    CQDMRect _area;
    // The first line of each band.
    std::vector<LONG> _bands;
    std::size_t _next = 0;
    std::size_t _budget = 0;
    // The lines still to be checked in this round, as a region one pixel wide.
    CQDMRegion_Win32 _remaining;
};
