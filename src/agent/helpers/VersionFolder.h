#pragma once

#include <filesystem>
#include <string>

#include "common/logging/ILogger.h"

namespace solvane::unattended {

// Versions come from outside and name folders, which are removed when the next one comes. This tells whether
// a version is one plain name, and not that of a folder with another purpose.
bool isFolderName(const std::string& version);

// Where a package is fetched to, below the folder that is its program's; empty when there can't be such a
// place. What lies there from earlier downloads goes, which may take a while.
std::filesystem::path makeDownloadFolder(const std::filesystem::path& home, const std::string& version,
                                         common::ILogger& logger);

// Removes the versions that this one has replaced. A folder counts as a version if it holds the program, or
// nothing.
void removeOtherVersions(const std::filesystem::path& home, const std::string& version,
                         const std::string& program);

} // namespace solvane::unattended
