#include "platform/media/program/Strips.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <utility>
#include <vector>

#include "libyuv.h"

namespace {

constexpr int blockSize = 64;
// The share of changed blocks from which on a change is large.
constexpr double largeShare = 0.1;
// A window that opens changes several times before it is complete.
constexpr int mostChanges = 5;

constexpr double firstBytes = 3000, stripsPerSecond = 5;

struct Plane {
    const std::uint8_t* pixels;
    int stride;
    int scale;
};

std::array<Plane, 3> planesOf(const webrtc::I420BufferInterface& picture) {
    return {{{picture.DataY(), picture.StrideY(), 1},
             {picture.DataU(), picture.StrideU(), 2},
             {picture.DataV(), picture.StrideV(), 2}}};
}

struct Block {
    int x, y, width, height;
};

// Calls the function for each row until it returns false.
template <typename Function>
bool forRows(const webrtc::I420BufferInterface& one, const webrtc::I420BufferInterface& other,
             const Block& block, Function function) {
    const auto planes = planesOf(one), others = planesOf(other);
    for (std::size_t i = 0; i < planes.size(); ++i) {
        const auto [pixels, stride, scale] = planes[i];
        const int x = block.x / scale, width = (block.width + scale - 1) / scale;
        const int end = (block.y + block.height + scale - 1) / scale;
        for (int y = block.y / scale; y < end; ++y) {
            if (!function(pixels + y * stride + x, others[i].pixels + y * others[i].stride + x,
                          static_cast<std::size_t>(width)))
                return false;
        }
    }
    return true;
}

bool isSame(const webrtc::I420BufferInterface& one, const webrtc::I420BufferInterface& other,
            const Block& block) {
    return forRows(one, other, block,
                   [](auto* a, auto* b, std::size_t size) { return std::memcmp(a, b, size) == 0; });
}

// A block without content needs almost no bytes.
bool isPlain(const webrtc::I420BufferInterface& picture, const Block& block) {
    return forRows(picture, picture, block, [](auto* row, auto*, std::size_t size) {
        return std::memcmp(row, row + 1, size - 1) == 0;
    });
}

void copy(const webrtc::I420BufferInterface& from, webrtc::I420Buffer& to, const Block& block) {
    const auto [x, y, width, height] = block;
    const auto at = [&](int stride, int scale) { return y / scale * stride + x / scale; };
    libyuv::I420Copy(
        from.DataY() + at(from.StrideY(), 1), from.StrideY(), from.DataU() + at(from.StrideU(), 2),
        from.StrideU(), from.DataV() + at(from.StrideV(), 2), from.StrideV(),
        to.MutableDataY() + at(to.StrideY(), 1), to.StrideY(), to.MutableDataU() + at(to.StrideU(), 2),
        to.StrideU(), to.MutableDataV() + at(to.StrideV(), 2), to.StrideV(), width, height);
}

// Makes a blurred background for the strips. It needs almost no bytes, and more detail would make the strips
// larger.
rtc::scoped_refptr<webrtc::I420Buffer> blur(const webrtc::I420BufferInterface& picture) {
    constexpr int scale = 64;
    const auto small = webrtc::I420Buffer::Create(std::max(picture.width() / scale, 2),
                                                  std::max(picture.height() / scale, 2));
    small->ScaleFrom(picture);
    auto blurred = webrtc::I420Buffer::Create(picture.width(), picture.height());
    blurred->ScaleFrom(*small);
    return blurred;
}

} // namespace

Strips::Picture Strips::next(const Picture& picture, unsigned rate, bool isWhole) {
    const auto last = std::exchange(_last, picture);
    const int width = picture->width(), height = picture->height();
    // The bytes that the line can carry until the next strip. The line may be faster than measured, so
    // increase this slowly.
    _bytes = std::min(_isMoreLeft ? _bytes * 1.25 : firstBytes, rate * 1000. / 8 / stripsPerSecond);
    // The size of the last content says nothing about new content.
    if (!_isMoreLeft) _bytesPerBlock = std::max(_bytesPerBlock, usualBytes);
    _blocks = 0;
    _isMoreLeft = false;
    // Whole pictures are urgent, and the largest.
    if (isWhole || !_shown || _shown->width() != width || _shown->height() != height) {
        _isMoreLeft = true;
        return _shown = blur(*picture);
    }

    // Blocks that have just changed, and blocks left from before, both in reading order.
    std::vector<Block> fresh, rest;
    std::size_t all = 0;
    for (int y = 0; y < height; y += blockSize) {
        for (int x = 0; x < width; x += blockSize, ++all) {
            const Block block{x, y, std::min(blockSize, width - x), std::min(blockSize, height - y)};
            if (isSame(*picture, *_shown, block)) continue;
            const bool isFresh = picture != last && !isSame(*picture, *last, block);
            (isFresh ? fresh : rest).push_back(block);
        }
    }
    if (static_cast<double>(fresh.size()) <= static_cast<double>(all) * largeShare) {
        _changes = 0;
    } else if (++_changes > mostChanges) {
        _shown = webrtc::I420Buffer::Copy(*picture);
        return picture;
    } else {
        std::vector<Block> both;
        std::merge(fresh.begin(), fresh.end(), rest.begin(), rest.end(), std::back_inserter(both),
                   [](const Block& a, const Block& b) { return std::pair(a.y, a.x) < std::pair(b.y, b.x); });
        rest = std::move(both);
        fresh.clear();
    }

    const auto most = static_cast<std::size_t>(_bytes / _bytesPerBlock) + 1;
    const auto end = std::find_if(rest.begin(), rest.end(), [&](const Block& block) {
        if (!isPlain(*picture, block)) ++_blocks;
        return _blocks > most;
    });
    _isMoreLeft = end != rest.end();
    rest.erase(end, rest.end());
    // Small changes go first: the customer may be typing or moving the mouse.
    rest.insert(rest.end(), fresh.begin(), fresh.end());
    _blocks = std::min(_blocks, most) + fresh.size();
    for (const auto& block : rest) copy(*picture, *_shown, block);
    return _shown;
}

void Strips::learn(std::size_t bytes) {
    constexpr std::size_t enoughToTell = 8;
    if (_blocks < enoughToTell) return;
    const double measured = static_cast<double>(bytes) / static_cast<double>(_blocks);
    _bytesPerBlock = std::clamp((_bytesPerBlock + measured) / 2, 20.0, 1000.0);
}
