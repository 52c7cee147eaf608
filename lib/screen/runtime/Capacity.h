#pragma once

#include <cstddef>

// Chooses the capacity of the library's texts and lists, in elements, so that growing seldom needs a copy.
namespace qdm {

constexpr std::size_t largeStep = 65536;

constexpr std::size_t roundUp(std::size_t size, std::size_t step) {
    return (size + step - 1) / step * step;
}

// For a new buffer, with one spare element.
constexpr std::size_t newCapacity(std::size_t size) {
    return roundUp(size + 1, 16);
}

constexpr std::size_t grownCapacity(std::size_t capacity, std::size_t size) {
    if (size <= capacity) return capacity;
    if (size >= largeStep) return roundUp(size, largeStep);
    while (capacity < size) capacity *= 2;
    return capacity < largeStep ? capacity : largeStep;
}

// For a copy of a shared buffer.
constexpr std::size_t copyCapacity(std::size_t size) {
    return roundUp(size, size < largeStep ? 16 : largeStep);
}

} // namespace qdm
