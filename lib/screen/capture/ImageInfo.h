#pragma once

#include <cstddef>
#include <cstdint>

#include "screen/runtime/Rect.h"

// The format of a picture in memory.
struct CQDMImageInfo {
    // The place of one colour in a pixel.
    struct Channel {
        std::uint32_t mask = 0;
        std::uint8_t shift = 0;
        std::uint8_t bits = 0;

        bool operator==(const Channel& other) const { return mask == other.mask; }
    };

    // Makes a usual format: 8 bits with a palette, 16 bits as 5-5-5, 24 or 32 bits. Blue comes first. The
    // result is invalid for another depth, and for a picture without pixels.
    static CQDMImageInfo Make(std::uint32_t width, std::uint32_t height, std::uint32_t bitsPerPixel,
                              bool isTopDown);

    bool IsValid() const { return imageSize > 0; }
    bool IsPalettized() const { return IsValid() && bitsPerPixel <= 8; }
    CQDMRect GetRect() const { return {0, 0, static_cast<LONG>(width), static_cast<LONG>(height)}; }
    // The offset of a pixel from the first byte, for both orders of the rows.
    std::ptrdiff_t GetOffset(LONG x, LONG y) const {
        return firstRowOffset + y * rowStep + static_cast<std::ptrdiff_t>(x) * bitsPerPixel / 8;
    }
    // Compares everything but the order of the rows.
    bool HasFormatOf(const CQDMImageInfo& other) const;

    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t bitsPerPixel = 0;
    Channel red, green, blue;
    bool isTopDown = false;
    // The bytes of a row. They are a multiple of four.
    std::uint32_t stride = 0;
    std::size_t imageSize = 0;
    // The offset of the top row, and the distance from each row to the one below it.
    std::ptrdiff_t firstRowOffset = 0;
    std::ptrdiff_t rowStep = 0;
};
