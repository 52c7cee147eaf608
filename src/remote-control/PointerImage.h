#pragma once

#include <cstdint>
#include <vector>

#include "dxgi1_2.h"

namespace rc {

// Pixels that another object owns. Each has 32 bits, with blue first.
struct PixelArea {
    std::uint32_t* pixels;
    int width;
    int height;
    // The number of pixels from one row to the next.
    int pitch;

    std::uint32_t* row(int y) const { return pixels + static_cast<std::ptrdiff_t>(y) * pitch; }
};

// Copies the picture of an output to a place in the target, rotated as the user sees it. Parts outside of the
// target are left out.
void copyUpright(const PixelArea& target, POINT place, const PixelArea& source, DXGI_MODE_ROTATION rotation);

// The mouse pointer, which is missing in the pictures of Windows.
class PointerImage {
public:
    // Returns false and keeps the old shape when the new one is too large or of an unknown type.
    bool setShape(const DXGI_OUTDUPL_POINTER_SHAPE_INFO& about, std::vector<std::uint8_t> bytes);
    // Sets the position of the shape's upper left corner on the desktop. Pictures of several monitors can
    // arrive out of order, so only the latest time counts.
    void moveTo(POINT position, std::int64_t time = 0);
    // Sets the position that Windows reports. It is used when the pictures no longer report moves.
    void follow(POINT cursor);

    // Draws the pointer into a picture, and stores the pixels below it. `corner` is the picture's place on
    // the desktop. The pixels must stay valid until the pointer is removed.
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
