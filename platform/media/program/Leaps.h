#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Tells of each picture whether much in it has come from far away, as when a page is scrolled.
class Leaps {
public:
    // The picture's first plane.
    bool areIn(const std::uint8_t* light, std::size_t stride, std::size_t width, std::size_t height);

private:
    // One for each row of a column, column by column; 0 where nothing is on it.
    std::vector<std::uint32_t> _rows;
};
