#include "screen/display/Region.h"

#include "screen/runtime/Log.h"

namespace {

CQDMRect rectOf(const pixman_box32_t& box) {
    return {box.x1, box.y1, box.x2, box.y2};
}

bool checked(bool isDone, const char* what) {
    if (!isDone) {
        QDMLog(QDMLogLevel::Error, "ScrSrv", "CQDMRegion_Win32",
               "Failed to %s! Error message: not enough memory", what);
    }
    return isDone;
}

} // namespace

CQDMRegion_Win32::CQDMRegion_Win32() {
    pixman_region32_init(&_region);
}

CQDMRegion_Win32::CQDMRegion_Win32(const CQDMRect& rect) {
    if (rect.IsEmpty()) {
        pixman_region32_init(&_region);
    } else {
        pixman_region32_init_rect(&_region, rect.left, rect.top, static_cast<unsigned>(rect.Width()),
                                  static_cast<unsigned>(rect.Height()));
    }
}

CQDMRegion_Win32::CQDMRegion_Win32(const CQDMRegion_Win32& other) : CQDMRegion_Win32() {
    *this = other;
}

CQDMRegion_Win32& CQDMRegion_Win32::operator=(const CQDMRegion_Win32& other) {
    if (this != &other) checked(pixman_region32_copy(&_region, &other._region), "copy the regions");
    return *this;
}

CQDMRegion_Win32::~CQDMRegion_Win32() {
    pixman_region32_fini(&_region);
}

void CQDMRegion_Win32::SetEmpty() {
    pixman_region32_clear(&_region);
}

bool CQDMRegion_Win32::Union(const CQDMRegion_Win32& other) {
    return checked(pixman_region32_union(&_region, &_region, &other._region), "union the regions");
}

bool CQDMRegion_Win32::Intersect(const CQDMRegion_Win32& other) {
    return checked(pixman_region32_intersect(&_region, &_region, &other._region), "intersect the regions");
}

bool CQDMRegion_Win32::Subtract(const CQDMRegion_Win32& other) {
    return checked(pixman_region32_subtract(&_region, &_region, &other._region), "subtract the regions");
}

void CQDMRegion_Win32::Offset(int x, int y) {
    pixman_region32_translate(&_region, x, y);
}

bool CQDMRegion_Win32::IsEmpty() const {
    return !pixman_region32_not_empty(&_region);
}

CQDMRect CQDMRegion_Win32::GetBounds() const {
    return rectOf(*pixman_region32_extents(&_region));
}

int CQDMRegion_Win32::GetRectCount() const {
    return pixman_region32_n_rects(&_region);
}

CQDMRect CQDMRegion_Win32::GetRect(int index) const {
    int count = 0;
    const auto* const boxes = pixman_region32_rectangles(&_region, &count);
    return index >= 0 && index < count ? rectOf(boxes[index]) : CQDMRect();
}

bool CQDMRegion_Win32::operator==(const CQDMRegion_Win32& other) const {
    return pixman_region32_equal(&_region, &other._region);
}
