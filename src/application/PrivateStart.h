#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

#include "system/ProcessMutex.h"

namespace common {

// For the first start of a session's client. Copies its programs and "params.json" into a private folder and
// starts the copy. The session's end removes that folder, and leaves the customer's downloads alone.
//
// Returns the exit code of the copy's launcher, or nothing when this process is to go on.
std::optional<int> startInPrivateFolder(std::vector<std::string> arguments);

// Lets the launchers in a folder work one after the other. After a double click, the second one finds the
// client that the first one has started.
std::unique_ptr<ProcessMutex> takeLauncherTurn();

// Copies the client's programs from one folder into another one. Links take no room, but a change of the one
// file changes the other, too.
std::error_code copyPrograms(const std::filesystem::path& from, const std::filesystem::path& to,
                             bool asLinks = false);

} // namespace common
