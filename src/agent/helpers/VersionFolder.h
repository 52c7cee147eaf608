#pragma once

#include <filesystem>
#include <string>

#include "common/logging/ILogger.h"

namespace solvane::unattended {

// Whether a version that the servers have sent can name a folder: a plain name, and none of the agent's other
// folders.
bool isFolderName(const std::string& version);

// Makes the folder for the download of a package, below the folder of its program, and removes earlier
// downloads there, which may take a while. Empty when it can't be made.
std::filesystem::path makeDownloadFolder(const std::filesystem::path& home, const std::string& version,
                                         common::ILogger& logger);

// Removes all other versions from a program's folder. A folder counts as a version if it holds the program or
// is empty.
void removeOtherVersions(const std::filesystem::path& home, const std::string& version,
                         const std::string& program);

} // namespace solvane::unattended
