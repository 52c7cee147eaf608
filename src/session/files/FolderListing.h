#pragma once

#include <filesystem>

#include "common/FMFolderContent.h"
#include "common/logging/ILogger.h"

namespace solvane::service {

// Lists a folder, in the order of Windows. Waits for the disk.
common::FMFolderContent listFolder(const std::filesystem::path& path, common::ILogger& logger);

// This path stands for the list of drives. The root folder is one of them, under the name that Windows gives
// it.
inline constexpr char drivesPath[] = "/";

} // namespace solvane::service
