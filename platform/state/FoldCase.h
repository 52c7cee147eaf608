#pragma once

#include <string>
#include <string_view>

namespace platform {

// The form in which names are compared that differ only in letter case. The same in every locale.
std::wstring foldCase(std::wstring_view name);

} // namespace platform
