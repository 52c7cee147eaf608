#pragma once

#include <filesystem>
#include <string>

#include "common/logging/ILogger.h"

namespace solvane::unattended {

// Versions come from outside and name folders, which are removed when the next one comes. This tells whether
// a version is one plain name, and not that of a folder with another purpose.
bool isFolderName(const std::string& version);

// Where a helper's package is fetched to, below the helper's own folder; empty when there can't be such a
// place. What lies there from a download that never ended goes, which may take a while.
std::filesystem::path makeDownloadFolder(const std::filesystem::path& home, const std::string& version,
                                         common::ILogger& logger);

// Removes a version, its program last: whoever is killed meanwhile leaves what still counts as a version.
void removeVersion(const std::filesystem::path& folder, const std::string& program);

// Removes the versions that this one has replaced. A folder counts as a version if it holds the program, or
// nothing.
void removeOtherVersions(const std::filesystem::path& home, const std::string& version,
                         const std::string& program);

} // namespace solvane::unattended
