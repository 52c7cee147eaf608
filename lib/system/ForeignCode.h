#pragma once

#include <filesystem>

namespace common::util {

// Finds a file in the folder, or below it, that can be run or loaded and has not the signer of the running
// program. A program would load it without a check. Empty when there is none.
std::filesystem::path findForeignCode(const std::filesystem::path& folder);

} // namespace common::util
