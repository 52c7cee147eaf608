#include "text/IgnoreCase.h"

#include <algorithm>

namespace common {

std::string toLowerAscii(std::string text) {
    for (char& character : text) character = toLowerAscii(character);
    return text;
}

bool equalsIgnoringCase(std::string_view left, std::string_view right) {
    return std::equal(left.begin(), left.end(), right.begin(), right.end(),
                      [](char a, char b) { return toLowerAscii(a) == toLowerAscii(b); });
}

bool LessIgnoringCase::operator()(std::string_view left, std::string_view right) const {
    return std::lexicographical_compare(left.begin(), left.end(), right.begin(), right.end(),
                                        [](char a, char b) { return toLowerAscii(a) < toLowerAscii(b); });
}

} // namespace common
