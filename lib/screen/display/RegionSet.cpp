#include "screen/display/RegionSet.h"

#include <algorithm>

namespace {

// With more moves, fetching everything is cheaper.
constexpr std::size_t mostMoves = 128;

CQDMRegion_Win32 movedBy(CQDMRegion_Win32 region, int x, int y) {
    region.Offset(x, y);
    return region;
}

CQDMRegion_Win32 common(CQDMRegion_Win32 region, const CQDMRegion_Win32& other) {
    region.Intersect(other);
    return region;
}

} // namespace

void CQDMRegionSet::AddMove(const CQDMMove& move) {
    if (!move.IsTrivial()) add({move});
}

void CQDMRegionSet::AddSet(const CQDMRegionSet& other) {
    if (!other._moves.empty()) add(other._moves);
    changed.Union(other.changed);
}

// Applies all moves at once.
void CQDMRegionSet::add(const std::vector<CQDMMove>& moves) {
    const CQDMRegionSet before = *this;
    for (const auto& [x, y, target] : moves) {
        for (auto& earlier : _moves) earlier.region.Subtract(target);
        changed.Subtract(target);
    }
    for (const auto& [x, y, target] : moves) {
        auto source = movedBy(target, -x, -y);
        // A part that had changed before the move is also changed at its new place.
        const auto fresh = common(before.changed, source);
        changed.Union(movedBy(fresh, x, y));
        source.Subtract(fresh);
        if (before._moves.size() + moves.size() > mostMoves) {
            changed.Union(target);
            continue;
        }
        for (const auto& earlier : before._moves) {
            const auto part = common(earlier.region, source);
            source.Subtract(part);
            _moves.push_back({earlier.x + x, earlier.y + y, movedBy(part, x, y)});
        }
        _moves.push_back({x, y, movedBy(source, x, y)});
    }
    _moves.erase(
        std::remove_if(_moves.begin(), _moves.end(), [](const auto& each) { return each.IsTrivial(); }),
        _moves.end());
}

void CQDMRegionSet::Clear() {
    changed.SetEmpty();
    _moves.clear();
}

CQDMRegion_Win32 CQDMRegionSet::GetTotalRegion() const {
    auto all = changed;
    for (const auto& move : _moves) all.Union(move.region);
    return all;
}

CQDMRegionSet CQDMRegionSet::InScope(const CQDMCaptureScope& scope) const {
    CQDMRegionSet inside;
    inside.changed = changed;
    const CQDMRegion_Win32 area(scope.GetArea());
    for (const auto& [x, y, target] : _moves) {
        auto region = common(target, movedBy(area, x, y));
        // Pixels from outside of the region were never in the picture.
        auto fresh = target;
        fresh.Subtract(region);
        inside.changed.Union(fresh);
        if (scope.ClipRegion(region)) inside._moves.push_back({x, y, region});
    }
    scope.ClipRegion(inside.changed);
    scope.ToScopeRegion(inside.changed);
    for (auto& move : inside._moves) scope.ToScopeRegion(move.region);
    return inside;
}
