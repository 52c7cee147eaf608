#pragma once

#include <string>
#include <string_view>

namespace text {

// An argument in quotes, so that the program whose command line it stands in gets exactly this text, whatever
// it holds.
std::wstring quoted(std::wstring_view argument);

} // namespace text
