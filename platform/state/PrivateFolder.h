#pragma once

#include <filesystem>
#include <system_error>

namespace platform {

// Creates the folder and its parents, if they are missing. Other users of the computer can never open a new
// one. An existing folder is not changed.
std::error_code makePrivateFolder(const std::filesystem::path& path);

} // namespace platform
