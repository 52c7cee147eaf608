#include "remote-control/PointerImage.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace rc {
namespace {

constexpr UINT longestSide = 128;
constexpr std::uint32_t opaque = 0xFF000000;

} // namespace

void copyUpright(const PixelArea& target, POINT place, const PixelArea& source, DXGI_MODE_ROTATION rotation) {
    const bool isTurned = rotation == DXGI_MODE_ROTATION_ROTATE90 || rotation == DXGI_MODE_ROTATION_ROTATE270;
    const int width = isTurned ? source.height : source.width;
    const int height = isTurned ? source.width : source.height;
    const int firstColumn = std::max(0, -place.x), lastColumn = std::min(width, target.width - place.x);
    for (int y = std::max(0, -place.y); y < std::min(height, target.height - place.y); ++y) {
        auto* const row = target.row(place.y + y) + place.x;
        switch (rotation) {
            case DXGI_MODE_ROTATION_ROTATE90:
                for (int x = firstColumn; x < lastColumn; ++x) row[x] = source.row(width - 1 - x)[y];
                break;
            case DXGI_MODE_ROTATION_ROTATE180:
                for (int x = firstColumn; x < lastColumn; ++x)
                    row[x] = source.row(height - 1 - y)[width - 1 - x];
                break;
            case DXGI_MODE_ROTATION_ROTATE270:
                for (int x = firstColumn; x < lastColumn; ++x) row[x] = source.row(x)[height - 1 - y];
                break;
            default:
                if (firstColumn < lastColumn) {
                    std::memcpy(row + firstColumn, source.row(y) + firstColumn,
                                static_cast<std::size_t>(lastColumn - firstColumn) * sizeof *row);
                }
        }
    }
}

bool PointerImage::setShape(const DXGI_OUTDUPL_POINTER_SHAPE_INFO& about, std::vector<std::uint8_t> bytes) {
    const bool isMonochrome = about.Type == DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MONOCHROME;
    const bool isKnown = isMonochrome || about.Type == DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR ||
                         about.Type == DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MASKED_COLOR;
    const std::size_t rowSize = isMonochrome ? (about.Width + 7) / 8 : about.Width * sizeof(std::uint32_t);
    if (!isKnown || about.Width > longestSide || about.Height > longestSide || about.Pitch < rowSize ||
        bytes.size() < std::size_t(about.Pitch) * about.Height) {
        return false;
    }
    _about = about;
    _bytes = std::move(bytes);
    return true;
}

void PointerImage::moveTo(POINT position, std::int64_t time) {
    if (time < _reportTime) return;
    _reportTime = time;
    if (position.x == _reported.x && position.y == _reported.y) return;
    _position = _reported = position;
    _hasBeenReported = true;
}

void PointerImage::follow(POINT cursor) {
    const bool hasMoved = cursor.x != _cursor.x || cursor.y != _cursor.y;
    _cursor = cursor;
    if (!std::exchange(_hasBeenReported, false) && hasMoved) {
        _position = {cursor.x - _about.HotSpot.x, cursor.y - _about.HotSpot.y};
    }
}

int PointerImage::height() const {
    const auto rows = static_cast<int>(_about.Height);
    return _about.Type == DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MONOCHROME ? rows / 2 : rows;
}

std::uint32_t PointerImage::combine(int x, int y, std::uint32_t pixel) const {
    const auto* const row = _bytes.data() + std::size_t(_about.Pitch) * static_cast<std::size_t>(y);
    if (_about.Type == DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MONOCHROME) {
        const auto isSet = [&](const std::uint8_t* mask) { return (mask[x / 8] >> (7 - x % 8) & 1) != 0; };
        const bool keeps = isSet(row);
        const bool inverts = isSet(row + std::size_t(_about.Pitch) * static_cast<std::size_t>(height()));
        return (pixel & (keeps ? 0xFFFFFFFF : opaque)) ^ (inverts ? ~opaque : 0);
    }

    std::uint32_t shape;
    std::memcpy(&shape, row + static_cast<std::size_t>(x) * sizeof shape, sizeof shape);
    const std::uint32_t alpha = shape >> 24;
    if (_about.Type == DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MASKED_COLOR) {
        return alpha != 0 ? (shape ^ pixel) | opaque : shape;
    }
    std::uint32_t mixed = opaque;
    for (int shift = 0; shift < 24; shift += 8) {
        const auto above = shape >> shift & 0xFF, below = pixel >> shift & 0xFF;
        mixed |= (above * alpha + below * (255 - alpha) + 127) / 255 << shift;
    }
    return mixed;
}

void PointerImage::draw(const PixelArea& area, POINT corner) {
    const int left = _position.x - corner.x, top = _position.y - corner.y;
    _area = area;
    _covered = {std::max(0, left), std::max(0, top), std::min(area.width, left + width()),
                std::min(area.height, top + height())};
    _background.clear();
    for (int y = _covered.top; y < _covered.bottom; ++y) {
        for (int x = _covered.left; x < _covered.right; ++x) {
            auto& pixel = area.row(y)[x];
            _background.push_back(pixel);
            pixel = combine(x - left, y - top, pixel);
        }
    }
}

void PointerImage::remove() {
    auto before = _background.begin();
    for (int y = _covered.top; y < _covered.bottom; ++y) {
        for (int x = _covered.left; x < _covered.right; ++x) _area.row(y)[x] = *before++;
    }
    _covered = {};
}

} // namespace rc
