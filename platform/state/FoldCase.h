#pragma once

#include <string>
#include <string_view>

namespace platform {

// The form of a name for comparisons that ignore upper and lower case. It is the same in every locale.
std::wstring foldCase(std::wstring_view name);

} // namespace platform
