#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Detects whether a large part of a picture has moved far, for example when a page is scrolled.
class Leaps {
public:
    // The first plane of the picture.
    bool areIn(const std::uint8_t* light, std::size_t stride, std::size_t width, std::size_t height);

private:
    // The checksum of each row of a column, column by column. 0 for an empty row.
    std::vector<std::uint32_t> _rows;
};
