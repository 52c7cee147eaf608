#pragma once

#include <cstdint>
#include <random>

#include "Film.h"

// A film of a camera that flies over grainy hills, and changes its place every second and a half.
class Landscape {
public:
    std::uint32_t operator()(int picture, int x, int y) const {
        const double height = 1 - picture % 45 * 0.005;
        const int place = picture / 45 * 5000;
        const auto light =
            heightAt(x * height + picture * 2.3 + place, y * height + picture * 1.1) * 3 / 4 + _random() % 28;
        return static_cast<std::uint32_t>(light << 16 | light * 7 / 8 << 8 | (light / 2 + 40));
    }
    static constexpr int filmLength = 90;

private:
    // Adds hills of several sizes. Each size is half as wide and high as the one before.
    static unsigned heightAt(double x, double y) {
        double sum = 0;
        for (int width = 128; width >= 4; width /= 2) {
            const auto top = [&](int column, int row) {
                const auto mixed =
                    static_cast<unsigned>(column * 7919 + row * 104'729 + width) * 2'654'435'761U;
                return (mixed >> 16) % 256;
            };
            const int column = static_cast<int>(x / width), row = static_cast<int>(y / width);
            const double right = x / width - column, down = y / width - row;
            const double above = (1 - right) * top(column, row) + right * top(column + 1, row),
                         below = (1 - right) * top(column, row + 1) + right * top(column + 1, row + 1);
            sum += width * ((1 - down) * above + down * below);
        }
        return static_cast<unsigned>(sum / 256);
    }

    mutable std::minstd_rand _random;
};
