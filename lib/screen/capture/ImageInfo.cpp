#include "screen/capture/ImageInfo.h"

CQDMImageInfo CQDMImageInfo::Make(std::uint32_t width, std::uint32_t height, std::uint32_t bitsPerPixel,
                                  bool isTopDown) {
    const bool isShort = bitsPerPixel == 16;
    if (width == 0 || height == 0 || (!isShort && bitsPerPixel != 24 && bitsPerPixel != 32)) return {};

    CQDMImageInfo info;
    info.width = width;
    info.height = height;
    info.bitsPerPixel = bitsPerPixel;
    info.red = isShort ? Channel{0x7C00, 10, 5} : Channel{0xFF0000, 16, 8};
    info.green = isShort ? Channel{0x3E0, 5, 5} : Channel{0xFF00, 8, 8};
    info.blue = isShort ? Channel{0x1F, 0, 5} : Channel{0xFF, 0, 8};
    info.isTopDown = isTopDown;
    info.stride = (bitsPerPixel * width + 31) / 32 * 4;
    info.imageSize = std::size_t{info.stride} * height;
    const auto stride = static_cast<std::ptrdiff_t>(info.stride);
    info.firstRowOffset = isTopDown ? 0 : stride * (static_cast<std::ptrdiff_t>(height) - 1);
    info.rowStep = isTopDown ? stride : -stride;
    return info;
}

bool CQDMImageInfo::HasFormatOf(const CQDMImageInfo& other) const {
    return width == other.width && height == other.height && bitsPerPixel == other.bitsPerPixel &&
           red == other.red && green == other.green && blue == other.blue && stride == other.stride;
}
