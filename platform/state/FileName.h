#pragma once

#include <string>
#include <string_view>

namespace platform {

// A name as it can stand in a folder: what is not a letter, a digit, "-", "_" or "." becomes "%" and two
// digits.
std::string toFileName(std::string_view name);

} // namespace platform
