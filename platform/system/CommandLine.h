#pragma once

#include <string>
#include <string_view>
#include <vector>

// Windows passes one text where Linux passes a list; these two turn one into the other without loss.
namespace platform {

std::vector<std::wstring> splitCommandLine(std::wstring_view commandLine);
std::wstring joinCommandLine(const std::vector<std::wstring>& arguments);

} // namespace platform
