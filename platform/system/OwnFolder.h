#pragma once

#include <filesystem>
#include <system_error>

namespace platform {

// Makes sure that a folder exists that only this machine's accounts can use, and in which no other user has
// ever written. Files and links inside need no further checks. If another user has created the folder or
// could write in it, it is renamed with all its files.
std::error_code makeOwnFolder(const std::filesystem::path& path);

} // namespace platform
