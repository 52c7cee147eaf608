#include "screen/capture/RectList.h"

#include <algorithm>
#include <cstdint>

#include "screen/display/Utility.h"
#include "screen/mouse/Cursor.h"

namespace {

// Merges two rectangles if at most a sixth of the result belongs to neither.
bool mergeInto(CQDMRect& target, const CQDMRect& other) {
    const auto both = CQDMRect::Union(target, other, false);
    const auto sum = CQDMUtility::GetRectArea(target) + CQDMUtility::GetRectArea(other);
    if (sum + sum / 5 < CQDMUtility::GetRectArea(both)) return false;
    target = both;
    return true;
}

} // namespace

CQDMRectList::CQDMRectList(const CQDMRegion_Win32& region) {
    for (int i = 0; i < region.GetRectCount(); ++i) {
        const auto rect = region.GetRect(i);
        const bool isMerged = std::any_of(_rects.begin(), _rects.end(),
                                          [&](CQDMRect& entry) { return mergeInto(entry, rect); });
        if (!isMerged) _rects.Add(rect);
    }
    // After a merge, the larger rectangle may fit together with another one.
    for (bool isChanged = true; isChanged;) {
        isChanged = false;
        for (auto* entry = _rects.begin(); entry != _rects.end() && !isChanged; ++entry) {
            const auto* const merged = std::find_if(
                entry + 1, _rects.end(), [&](const CQDMRect& later) { return mergeInto(*entry, later); });
            if (merged == _rects.end()) continue;
            remove(merged);
            isChanged = true;
        }
    }
}

const CQDMRect* CQDMRectList::Select() const {
    if (_rects.GetCount() < 2) return IsEmpty() ? nullptr : _rects.begin();
    const auto mouse = QDMGetCursorPosition();
    const auto distance = [&](const CQDMRect& rect) {
        const std::int64_t x = rect.left + rect.Width() / 2 - mouse.x,
                           y = rect.top + rect.Height() / 2 - mouse.y;
        return x * x + y * y;
    };
    return std::min_element(_rects.begin(), _rects.end(),
                            [&](const CQDMRect& a, const CQDMRect& b) { return distance(a) < distance(b); });
}

void CQDMRectList::Remove(const CQDMRect& rect) {
    remove(std::find(_rects.begin(), _rects.end(), rect));
}

void CQDMRectList::remove(const CQDMRect* entry) {
    const auto index = static_cast<std::size_t>(entry - _rects.begin());
    _rects.RemoveRange(index, index + 1);
}
