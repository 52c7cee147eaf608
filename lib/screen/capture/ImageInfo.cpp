#include "screen/capture/ImageInfo.h"

#include <algorithm>
#include <iterator>
#include <tuple>

CQDMImageInfo CQDMImageInfo::Make(std::uint32_t width, std::uint32_t height, std::uint32_t bitsPerPixel,
                                  bool isTopDown) {
    // In the order red, green, blue.
    struct Depth {
        std::uint32_t bitsPerPixel;
        Channel channels[3];
    };
    static constexpr Depth depths[] = {
        {8, {}},
        {16, {{0x7C00, 10, 5}, {0x3E0, 5, 5}, {0x1F, 0, 5}}},
        {24, {{0xFF0000, 16, 8}, {0xFF00, 8, 8}, {0xFF, 0, 8}}},
        {32, {{0xFF0000, 16, 8}, {0xFF00, 8, 8}, {0xFF, 0, 8}}},
    };
    const auto* const depth = std::find_if(std::begin(depths), std::end(depths), [&](const Depth& candidate) {
        return candidate.bitsPerPixel == bitsPerPixel;
    });
    if (width == 0 || height == 0 || depth == std::end(depths)) return {};

    CQDMImageInfo info;
    info.width = width;
    info.height = height;
    info.bitsPerPixel = bitsPerPixel;
    std::tie(info.red, info.green, info.blue) =
        std::tie(depth->channels[0], depth->channels[1], depth->channels[2]);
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
