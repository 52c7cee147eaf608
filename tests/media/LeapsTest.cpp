// Whether the encoder has to look far for what has moved.
#include <catch2/catch.hpp>

#include <random>
#include <vector>

#include "platform/media/program/Leaps.h"

namespace {

constexpr std::size_t width = 1280, height = 720;
using Picture = std::vector<std::uint8_t>;

// Like letters: every second line of a page is blank.
Picture makePage(unsigned seed) {
    Picture page(width * height, 200);
    std::minstd_rand random(seed);
    for (std::size_t y = 0; y < height; ++y) {
        for (std::size_t x = 0; x < width && y % 16 < 8; ++x) {
            if (random() % 3 == 0) page[y * width + x] = 0;
        }
    }
    return page;
}

Picture moved(const Picture& page, std::size_t rows) {
    Picture result(page.begin() + static_cast<std::ptrdiff_t>(rows * width), page.end());
    result.resize(page.size(), 200);
    return result;
}

} // namespace

TEST_CASE("A page that is scrolled far has leapt, and nothing else that changes") {
    const auto page = makePage(1);
    auto typed = page;
    std::fill_n(typed.begin() + width * 300, 12, std::uint8_t{0});
    const auto [next, hasLeapt] = GENERATE_REF(table<Picture, bool>({{moved(page, 96), true},
                                                                     {moved(page, 400), true},
                                                                     {moved(page, 16), false},
                                                                     {makePage(2), false},
                                                                     {typed, false},
                                                                     {page, false}}));
    Leaps leaps;
    CHECK_FALSE(leaps.areIn(page.data(), width, width, height));
    CHECK(leaps.areIn(next.data(), width, width, height) == hasLeapt);
    // Another size is a new beginning.
    CHECK_FALSE(leaps.areIn(next.data(), width, width / 2, height));
}
