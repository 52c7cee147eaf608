#pragma once

#include <algorithm>
#include <utility>

#include "wingdi.h"

// A part of the desktop or of a picture. Right and bottom are the first pixels outside.
struct CQDMRect : RECT {
    constexpr CQDMRect() : RECT{} {}
    constexpr CQDMRect(const RECT& rect) : RECT(rect) {}
    constexpr CQDMRect(LONG left, LONG top, LONG right, LONG bottom) : RECT{left, top, right, bottom} {}

    LONG Width() const { return right - left; }
    LONG Height() const { return bottom - top; }
    bool IsEmpty() const { return left >= right || top >= bottom; }

    CQDMRect MovedBy(LONG x, LONG y) const { return {left + x, top + y, right + x, bottom + y}; }

    // Shrinks to the common part. Without one, it becomes all zeros and returns false.
    bool Intersect(const CQDMRect& other) {
        const CQDMRect common(std::max(left, other.left), std::max(top, other.top),
                              std::min(right, other.right), std::min(bottom, other.bottom));
        *this = common.IsEmpty() ? CQDMRect() : common;
        return !IsEmpty();
    }

    // Swaps edges that are in the wrong order.
    void Normalize() {
        if (left > right) std::swap(left, right);
        if (top > bottom) std::swap(top, bottom);
    }

    // Grows to include the other rectangle. An empty one can be ignored.
    void Extend(const CQDMRect& other, bool ignoresEmpty) {
        if (ignoresEmpty && other.left == other.right && other.top == other.bottom) return;
        *this = {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                 std::max(bottom, other.bottom)};
    }

    // The smallest rectangle that includes both.
    static CQDMRect Union(const CQDMRect& a, const CQDMRect& b, bool ignoresEmpty) {
        const bool isAEmpty = a.left == a.right && a.top == a.bottom;
        CQDMRect all = ignoresEmpty && isAEmpty ? b : a;
        if (ignoresEmpty && isAEmpty && b.left == b.right && b.top == b.bottom) return {};
        all.Extend(b, ignoresEmpty);
        return all;
    }
};

inline bool operator==(const CQDMRect& a, const CQDMRect& b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}
inline bool operator!=(const CQDMRect& a, const CQDMRect& b) {
    return !(a == b);
}
