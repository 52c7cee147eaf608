#pragma once

#include <string>
#include <vector>

namespace common::util {

std::vector<std::string> splitCommandLine(const std::wstring& commandLine);

// The process's arguments in UTF-8, the program's path first.
std::vector<std::string> getCommandLineArguments();

} // namespace common::util
