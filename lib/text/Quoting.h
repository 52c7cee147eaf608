#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace text {

// An argument in quotes, so that the program whose command line it stands in gets exactly this text, whatever
// it holds.
std::wstring quoted(std::wstring_view argument);
// A whole command line, the program first, with quotes only where they are needed.
std::wstring commandLine(const std::vector<std::wstring>& arguments);

} // namespace text
