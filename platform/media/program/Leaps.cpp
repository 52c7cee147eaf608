#include "platform/media/program/Leaps.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace {

// Checking every second column is enough.
constexpr std::size_t columnWidth = 64, step = 2 * columnWidth;
// The encoder finds shorter moves by itself.
constexpr int shortestLeap = 30;
// The smallest number of moved rows that matters. Sending so many again needs 20 KB.
constexpr int fewestRows = 500;

std::uint32_t fingerprint(const std::uint8_t* pixels) {
    std::array<std::uint64_t, columnWidth / 8> parts;
    std::memcpy(parts.data(), pixels, columnWidth);
    std::uint64_t sum = 0, difference = 0;
    for (const auto part : parts) {
        difference |= part ^ parts[0];
        sum = (sum ^ part) * 0x9E37'79B9'7F4A'7C15;
        sum ^= sum >> 32;
    }
    return difference == 0 ? 0 : static_cast<std::uint32_t>(sum) | 1;
}

} // namespace

bool Leaps::areIn(const std::uint8_t* light, std::size_t stride, std::size_t width, std::size_t height) {
    const auto columns = width / step;
    std::vector<std::uint32_t> rows(columns * height);
    for (std::size_t y = 0; y < height; ++y) {
        const auto* const row = light + y * stride;
        for (std::size_t i = 0; i < columns; ++i) rows[i * height + y] = fingerprint(row + i * step);
    }
    const auto before = std::exchange(_rows, std::move(rows));
    if (before.size() != _rows.size()) return false;

    int leapt = 0;
    // The former place of each row, by its checksum.
    std::array<std::size_t, 4096> places{};
    for (std::size_t start = 0; start < _rows.size(); start += height) {
        const auto *const now = &_rows[start], *const then = &before[start];
        if (std::equal(now, now + height, then)) continue;
        for (std::size_t y = 0; y < height; ++y) places[then[y] % places.size()] = y;
        for (std::size_t y = 0; y < height; ++y) {
            if (now[y] == then[y] || now[y] == 0) continue;
            const auto place = places[now[y] % places.size()];
            const auto distance = std::abs(static_cast<int>(place) - static_cast<int>(y));
            if (place < height && then[place] == now[y] && distance >= shortestLeap) ++leapt;
        }
    }
    return leapt >= fewestRows;
}
