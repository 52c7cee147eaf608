#pragma once

#include <cstddef>
#include <cstdint>

#include "screen/runtime/Rect.h"

// How a picture lies in memory.
struct CQDMImageInfo {
    // One colour's place in a pixel.
    struct Channel {
        std::uint32_t mask = 0;
        std::uint8_t shift = 0;
        std::uint8_t bits = 0;

        bool operator==(const Channel& other) const { return mask == other.mask; }
    };

    // With the colours in their usual places: 5-5-5 at 16 bits, blue first. With 8 bits they are in a
    // palette. Invalid for other depths than these, 24 and 32 bits, and without any pixels.
    static CQDMImageInfo Make(std::uint32_t width, std::uint32_t height, std::uint32_t bitsPerPixel,
                              bool isTopDown);

    bool IsValid() const { return imageSize > 0; }
    bool IsPalettized() const { return IsValid() && bitsPerPixel <= 8; }
    CQDMRect GetRect() const { return {0, 0, static_cast<LONG>(width), static_cast<LONG>(height)}; }
    // From the first byte to that pixel, whatever the order of the rows.
    std::ptrdiff_t GetOffset(LONG x, LONG y) const {
        return firstRowOffset + y * rowStep + static_cast<std::ptrdiff_t>(x) * bitsPerPixel / 8;
    }
    // But for the order of the rows.
    bool HasFormatOf(const CQDMImageInfo& other) const;

    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t bitsPerPixel = 0;
    Channel red, green, blue;
    bool isTopDown = false;
    // Bytes of a row, which ends on a multiple of four.
    std::uint32_t stride = 0;
    std::size_t imageSize = 0;
    // Of the row that is seen at the top, and from there to the next lower one.
    std::ptrdiff_t firstRowOffset = 0;
    std::ptrdiff_t rowStep = 0;
};
