#pragma once

#include <string>
#include <vector>

namespace common::util {

// The process's arguments in UTF-8, the program's path first.
std::vector<std::string> getCommandLineArguments();

} // namespace common::util
