#pragma once

#include <filesystem>
#include <system_error>

namespace platform {

// Makes the folder when it is missing, and closes it to the host's other users.
std::error_code makeOwnFolder(const std::filesystem::path& path);

} // namespace platform
