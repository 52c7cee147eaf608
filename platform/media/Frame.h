/*
 * A picture of 32-bit pixels, which stay writable through a const frame because pixels() returns a
 * plain reference.
 */
#pragma once

#include "platform/desktop/PictureMemory.h"
#include "qdmmedialib.h"

namespace platform::media {

class Frame final : public qdmmedialib::IVideoFrame {
public:
    Frame(int width, int height);

    const int width;
    const int height;
    PictureMemory& pixels() const { return *_pixels; }

private:
    const PictureMemory::Pointer _pixels;
};

} // namespace platform::media
