#pragma once

#include <string>
#include <string_view>

namespace common {

// Changes ASCII letters only, in every locale.
constexpr char toLowerAscii(char character) {
    return character >= 'A' && character <= 'Z' ? static_cast<char>(character - 'A' + 'a') : character;
}

std::string toLowerAscii(std::string text);
bool equalsIgnoringCase(std::string_view left, std::string_view right);

// Orders the keys of a map without regard to letter case.
struct LessIgnoringCase {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const;
};

} // namespace common
