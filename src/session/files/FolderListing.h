#pragma once

#include <filesystem>

#include "common/FMFolderContent.h"
#include "common/logging/ILogger.h"

namespace solvane::service {

// Reads a folder, in the order in which the system returns its entries. May take as long as the disk does.
common::FMFolderContent listFolder(const std::filesystem::path& path, common::ILogger& logger);

// Stands for the list of drives. The root folder is one of them, under the name that the system gives it.
inline constexpr char drivesPath[] = "/";

} // namespace solvane::service
