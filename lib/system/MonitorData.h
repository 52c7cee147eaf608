#pragma once

#include <cstdint>

namespace helper {

// A monitor, and the part of the desktop that it shows.
struct MonitorData {
    std::uint32_t id = 0;
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;
};

} // namespace helper
