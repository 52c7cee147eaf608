#pragma once

#include <filesystem>

namespace common::util {

// A program loads what lies beside it without asking whose it is. This finds what can run or be loaded in a
// folder, or in one below it, and is not signed by the signer of the running program. Empty when there is
// nothing of the kind.
std::filesystem::path findForeignCode(const std::filesystem::path& folder);

} // namespace common::util
