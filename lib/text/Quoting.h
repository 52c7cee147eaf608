#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace text {

// Quotes an argument for a command line, so that the started program gets exactly this text.
std::wstring quoted(std::wstring_view argument);
// Makes a whole command line, the program first. Adds quotes only where they are needed.
std::wstring commandLine(const std::vector<std::wstring>& arguments);

} // namespace text
