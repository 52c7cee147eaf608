#include "screen/capture/ScanlineEnum.h"

#include <algorithm>
#include <random>

#include "screen/runtime/Random.h"

void CQDMScanlineEnum::Reset(const CQDMRect& area) {
    _area = area;
    _next = 0;
    _bands.clear();
    for (LONG line = area.top; line < area.bottom; line += _step) _bands.push_back(line);
    std::shuffle(_bands.begin(), _bands.end(), std::minstd_rand(QDMGetRandom32()));
}

void CQDMScanlineEnum::BeginRound() {
    // At least one band, also for a picture of a few lines.
    _budget = std::min(_bands.size(), std::max<std::size_t>(_bands.size() / 10, 1));
    _remaining = CQDMRegion_Win32(CQDMRect(0, _area.top, 1, _area.bottom));
}

CQDMRect CQDMScanlineEnum::NextBand() {
    while (_budget > 0) {
        --_budget;
        const LONG line = _bands[_next];
        _next = (_next + 1) % _bands.size();
        CQDMRegion_Win32 lines(CQDMRect(0, line, 1, line + _step));
        lines.Intersect(_remaining);
        if (!lines.IsEmpty()) return {_area.left, line, _area.right, std::min(line + _step, _area.bottom)};
    }
    return {};
}

void CQDMScanlineEnum::MarkChanged(const CQDMRect& rect) {
    _remaining.Subtract(CQDMRegion_Win32(CQDMRect(0, rect.top, 1, rect.bottom)));
}
