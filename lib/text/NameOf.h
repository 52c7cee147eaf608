#pragma once

#include <cstddef>

namespace text {

// The name of an enumeration's value, from a list in the order of the numbers from 0 on.
template <class Enum, std::size_t size>
const char* nameOf(Enum value, const char* const (&names)[size], const char* otherwise = "Unknown") {
    const auto index = static_cast<std::size_t>(value);
    return index < size ? names[index] : otherwise;
}

} // namespace text
