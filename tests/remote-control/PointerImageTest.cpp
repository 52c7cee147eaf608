#include "remote-control/PointerImage.h"

#include <catch2/catch.hpp>
#include <numeric>

using rc::copyUpright;
using rc::PixelArea;
using rc::PointerImage;

TEST_CASE("A turned monitor is shown upright") {
    // 0 1 2
    // 3 4 5
    std::vector<std::uint32_t> source(6);
    std::iota(source.begin(), source.end(), 0U);
    struct Case {
        DXGI_MODE_ROTATION rotation;
        int width;
        std::vector<std::uint32_t> upright;
    };
    const auto [rotation, width, upright] =
        GENERATE(Case{DXGI_MODE_ROTATION_IDENTITY, 3, {0, 1, 2, 3, 4, 5}},
                 Case{DXGI_MODE_ROTATION_ROTATE90, 2, {3, 0, 4, 1, 5, 2}},
                 Case{DXGI_MODE_ROTATION_ROTATE180, 3, {5, 4, 3, 2, 1, 0}},
                 Case{DXGI_MODE_ROTATION_ROTATE270, 2, {2, 5, 1, 4, 0, 3}});
    std::vector<std::uint32_t> target(6, 99);
    copyUpright({target.data(), width, 6 / width, width}, {0, 0}, {source.data(), 3, 2, 3}, rotation);
    CHECK(target == upright);

    // The image is cut at the edge of the target.
    std::vector<std::uint32_t> corner(4, 99);
    copyUpright({corner.data(), 2, 2, 2}, {-1, -1}, {source.data(), 3, 2, 3}, DXGI_MODE_ROTATION_IDENTITY);
    CHECK(corner == std::vector<std::uint32_t>{4, 5, 99, 99});
}

TEST_CASE("The pointer is drawn in each of its forms, cut at the edge, and leaves no trace") {
    struct Case {
        DXGI_OUTDUPL_POINTER_SHAPE_INFO about;
        std::vector<std::uint8_t> bytes;
        std::vector<std::uint32_t> drawn;
    };
    constexpr std::uint32_t grey = 0xFF808080;
    const auto [about, bytes, drawn] = GENERATE_REF(
        // Two pixels: one is half red, one is transparent.
        Case{{DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR, 2, 1, 8, {}},
             {0, 0, 255, 128, 9, 9, 9, 0},
             {0xFFC04040, grey}},
        // The first pixel inverts the screen, the second one replaces it.
        Case{{DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MASKED_COLOR, 2, 1, 8, {}},
             {255, 255, 255, 255, 1, 2, 3, 0},
             {0xFF7F7F7F, 0x00030201}},
        // One pixel is black, one inverts the screen.
        Case{{DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MONOCHROME, 2, 2, 1, {}},
             {0x40, 0x40},
             {0xFF000000, 0xFF7F7F7F}});

    PointerImage pointer;
    REQUIRE(pointer.setShape(about, bytes));
    std::vector<std::uint32_t> picture(4, grey);
    const PixelArea area{picture.data(), 4, 1, 4};
    pointer.moveTo({101, 50});
    pointer.draw(area, {100, 50});
    CHECK(picture == std::vector<std::uint32_t>{grey, drawn[0], drawn[1], grey});
    pointer.remove();
    CHECK(picture == std::vector<std::uint32_t>(4, grey));

    pointer.moveTo({99, 50}, 2);
    // A late report of a monitor that the pointer has left.
    pointer.moveTo({102, 50}, 1);
    pointer.draw(area, {100, 50});
    CHECK(picture == std::vector<std::uint32_t>{drawn[1], grey, grey, grey});
    pointer.remove();

    // The pointer is far outside, and its shape has a wrong size.
    pointer.moveTo({2'000'000'000, -2'000'000'000}, 3);
    pointer.draw(area, {100, 50});
    CHECK(picture == std::vector<std::uint32_t>(4, grey));
    CHECK_FALSE(pointer.setShape({DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR, 100, 100, 400, {}}, bytes));
    CHECK_FALSE(pointer.setShape({DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR, 129, 1, 516, {}},
                                 std::vector<std::uint8_t>(516)));
}
