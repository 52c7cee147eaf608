#pragma once

#include <filesystem>
#include <system_error>

namespace platform {

// Makes the folder if it is missing, with those above it. The computer's other users never get into it, not
// in its first moment either. One that is there stays as it is.
std::error_code makePrivateFolder(const std::filesystem::path& path);

} // namespace platform
