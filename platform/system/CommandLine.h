#pragma once

#include <string>
#include <string_view>
#include <vector>

// Windows passes one text to a new program, and Linux passes a list. This function and text::commandLine
// convert between the two without loss.
namespace platform {

std::vector<std::wstring> splitCommandLine(std::wstring_view commandLine);

} // namespace platform
