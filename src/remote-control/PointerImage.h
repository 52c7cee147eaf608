#pragma once

#include <cstdint>
#include <vector>

#include "dxgi1_2.h"

namespace rc {

// A picture that somebody else owns: 32 bits for each pixel, blue first.
struct PixelArea {
    std::uint32_t* pixels;
    int width;
    int height;
    // In pixels, from one row to the next.
    int pitch;

    std::uint32_t* row(int y) const { return pixels + static_cast<std::ptrdiff_t>(y) * pitch; }
};

// Shows an output the way the user sees it, with its upper left corner at a place of the target. Parts
// outside are cut.
void copyUpright(const PixelArea& target, POINT place, const PixelArea& source, DXGI_MODE_ROTATION rotation);

// The mouse pointer, which the system's pictures lack.
class PointerImage {
public:
    // Keeps the old shape and says no when the new one is too large or of no known type.
    bool setShape(const DXGI_OUTDUPL_POINTER_SHAPE_INFO& about, std::vector<std::uint8_t> bytes);
    // Of the shape's upper left corner, on the desktop, as it comes with the pictures. Those of several
    // monitors may come out of their order; then the latest counts.
    void moveTo(POINT position, std::int64_t time = 0);
    // Where the system says that the pointer is. This counts when the pictures no longer tell of its moves.
    void follow(POINT cursor);

    // Draws it into a picture whose corner is at that place of the desktop, and keeps what was there. The
    // area must last until it is removed.
    void draw(const PixelArea& area, POINT corner);
    void remove();

private:
    int width() const { return static_cast<int>(_about.Width); }
    // A monochrome shape has two masks, one below the other.
    int height() const;
    std::uint32_t combine(int x, int y, std::uint32_t pixel) const;

    DXGI_OUTDUPL_POINTER_SHAPE_INFO _about{};
    std::vector<std::uint8_t> _bytes;
    POINT _position{};
    POINT _reported{};
    std::int64_t _reportTime = 0;
    POINT _cursor{};
    bool _hasBeenReported = false;

    PixelArea _area{};
    RECT _covered{};
    std::vector<std::uint32_t> _background;
};

} // namespace rc
