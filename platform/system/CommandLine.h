#pragma once

#include <string>
#include <string_view>
#include <vector>

// Windows passes one text where Linux passes a list. This one and text::commandLine turn one into the other
// without loss.
namespace platform {

std::vector<std::wstring> splitCommandLine(std::wstring_view commandLine);

} // namespace platform
