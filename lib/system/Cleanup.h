#pragma once

#include <filesystem>

#include "common/params/IParams.h"

// The end of an installation: its folder is removed after its last process has ended.
namespace common::util {

// A new batch file that removes the folder, trying for some time, and then itself.
bool writeCleanupBatchFile(const std::filesystem::path& batchPath, const std::filesystem::path& folder);

// An agent's update that is under way would go on without it, and keep the folder, or start the service
// again.
void endUpdate();

// Starts such a file for the running program's own folder, unless the parameter "NoDel" is set. False when
// that fails; nothing is removed then. With an agent, its registry entries go too; any other client may have
// been told of a company whose agent stays.
bool cleanUpApplicationFiles(IParams& params, bool isAgent);

} // namespace common::util
