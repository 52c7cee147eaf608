#include "screen/capture/ImageBuffer.h"

#include <cstring>
#include <utility>

#include "screen/grabber/IQDMScreenGrabberImpl.h"

bool CQDMImageBuffer::CopyFrom(IQDMImageBuffer& other, CQDMRect rect) {
    const auto& source = other.GetImageInfo();
    if (!source.HasFormatOf(_info) || !rect.Intersect(_info.GetRect())) return false;
    const auto size = static_cast<std::size_t>(rect.Width()) * _info.bitsPerPixel / 8;
    for (LONG y = rect.top; y < rect.bottom; ++y) {
        std::memcpy(GetBits() + _info.GetOffset(rect.left, y),
                    other.GetData() + source.GetOffset(rect.left, y), size);
    }
    return true;
}

bool CQDMImageBuffer::Clear(CQDMRect rect) {
    if (!rect.Intersect(_info.GetRect())) return false;
    const auto size = static_cast<std::size_t>(rect.Width()) * _info.bitsPerPixel / 8;
    for (LONG y = rect.top; y < rect.bottom; ++y) {
        std::memset(GetBits() + _info.GetOffset(rect.left, y), 0, size);
    }
    return true;
}

bool CQDMImageBuffer::SetPalette(CQDMPalette palette) {
    if (!_info.IsPalettized()) return false;
    _palette = std::move(palette);
    return true;
}

QDMGrabResult CQDMByteArrayImageBuffer::AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) {
    return grabber.GrabToByteArray(*this, rect);
}
