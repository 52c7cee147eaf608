#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

#include "system/ProcessMutex.h"

namespace common {

// For the first start of a session's client. It goes on in a private folder with a copy of its programs and
// of the customer's "params.json". That folder goes with the session, and the download stays with all that
// lies beside it, which could be other users' files.
//
// The exit code of the launcher that has done its work there; nothing when this one can.
std::optional<int> startInPrivateFolder(std::vector<std::string> arguments);

// Lets the launchers in a folder work one after the other: the second one of a double click finds what the
// first has started.
std::unique_ptr<ProcessMutex> takeLauncherTurn();

// Copies the client's programs from one folder into another one. Links take no room, but a change of the one
// file changes the other, too.
std::error_code copyPrograms(const std::filesystem::path& from, const std::filesystem::path& to,
                             bool asLinks = false);

} // namespace common
