#pragma once

#include <filesystem>

// Which files are to be trusted as much as the program that runs: those of its user, of the system, and of
// who owns the program and could have changed it instead.
namespace platform {

bool isOwnFile(const std::filesystem::path& path);
// Nobody but its owner reads it any more.
void closeToOthers(const std::filesystem::path& path);

// Whether anybody else may put files there.
bool isSharedFolder(const std::filesystem::path& folder);

} // namespace platform
