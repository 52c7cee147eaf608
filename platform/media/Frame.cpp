/*
 * Copies raw pictures in two pixel formats into picture memory, as frames of 32-bit pixels without
 * gaps between the rows. Both factories go through createFrame(), which checks the sizes, turns
 * the picture the right way up and leaves the pixels of each row to the copyRow it is given.
 * Session::push() later takes over such frames.
 */
#include "platform/media/Frame.h"

#include <cstring>
#include <system_error>

namespace platform::media {

constexpr std::size_t bytesPerPixel = 4;

// Both sizes must be positive, as createFrame() checks: the cast would turn -1 into the largest
// std::size_t.
Frame::Frame(int width, int height)
    : width(width),
      height(height),
      _pixels(PictureMemory::take(bytesPerPixel * static_cast<std::size_t>(width) *
                                  static_cast<std::size_t>(height))) {}

} // namespace platform::media

namespace {

using platform::media::Frame;

// Copies row by row, from the top of the picture.
template <typename CopyRow>
qdmmedialib::IVideoFrame* createFrame(const void* pixels, std::size_t size, std::size_t bytesPerPixel,
                                      int width, int height, bool isTopDown, int rotation,
                                      const CopyRow& copyRow) {
    if (!pixels || width <= 0 || height <= 0 || rotation != 0) return nullptr;
    const auto columns = static_cast<std::size_t>(width), rows = static_cast<std::size_t>(height);
    const auto stride = size / rows;
    // Rows may be padded. Two rows of three 16-bit pixels in 16 bytes have a stride of 8, of which
    // 6 are used. 17 bytes are refused, as 8 * 2 is not 17, and so are 10, whose stride of 5 is
    // too short.
    if (stride < bytesPerPixel * columns || stride * rows != size) return nullptr;
    try {
        auto frame = std::make_unique<Frame>(width, height);
        auto* const target = static_cast<std::uint32_t*>(frame->pixels().address());
        const auto* const source = static_cast<const char*>(pixels);
        for (std::size_t i = 0; i < rows; ++i) {
            // In a bottom-up picture of three rows, the first row of the frame comes from source
            // row 2.
            const auto row = isTopDown ? i : rows - 1 - i;
            copyRow(target + i * columns, source + row * stride, columns);
        }
        // The caller owns the frame from here on.
        return frame.release();
    } catch (const std::system_error&) {
        return nullptr;
    }
}

} // namespace

qdmmedialib::IVideoFrame* qdmmedialib::IVideoFrame::CreateFromARGB(const void* pixels, std::size_t size,
                                                                   int width, int height, bool isTopDown,
                                                                   int rotation, std::int64_t) {
    return createFrame(pixels, size, 4, width, height, isTopDown, rotation,
                       [](std::uint32_t* target, const char* source, std::size_t count) {
                           std::memcpy(target, source, count * sizeof *target);
                       });
}

qdmmedialib::IVideoFrame* qdmmedialib::IVideoFrame::CreateFromARGB1555(const void* pixels, std::size_t size,
                                                                       int width, int height, bool isTopDown,
                                                                       int rotation, std::int64_t) {
    return createFrame(pixels, size, 2, width, height, isTopDown, rotation,
                       [](std::uint32_t* target, const char* source, std::size_t count) {
                           // Five bits become eight: 31 becomes 255.
                           const auto widen = [](std::uint32_t value) { return value << 3 | value >> 2; };
                           for (std::size_t i = 0; i < count; ++i) {
                               std::uint16_t pixel;
                               // Copied, as the source may not be aligned for 16-bit reads.
                               std::memcpy(&pixel, source + 2 * i, sizeof pixel);
                               target[i] = widen(pixel >> 10 & 0x1F) << 16 | widen(pixel >> 5 & 0x1F) << 8 |
                                           widen(pixel & 0x1F);
                           }
                       });
}
