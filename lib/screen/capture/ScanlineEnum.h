#pragma once

#include <vector>

#include "screen/display/Region.h"

// Hands out a picture in bands of a few lines, across all of it and in no order that one could see. A new
// round begins where the last one has ended.
class CQDMScanlineEnum {
public:
    explicit CQDMScanlineEnum(LONG step) : _step(step) {}

    // Begins with that picture.
    void Reset(const CQDMRect& area);

    // Of one round: a tenth of all bands.
    void BeginRound();
    // Empty when the round is over.
    CQDMRect NextBand();
    // These lines need no further look in this round.
    void MarkChanged(const CQDMRect& rect);
    // Nor does anything else.
    void EndRound() { _budget = 0; }

private:
    const LONG _step;
    CQDMRect _area;
    // The first line of each.
    std::vector<LONG> _bands;
    std::size_t _next = 0;
    std::size_t _budget = 0;
    // One pixel wide.
    CQDMRegion_Win32 _remaining;
};
