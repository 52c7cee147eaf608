#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

// Removes an installation. A service deletes its own folder. A client in user mode starts a command that
// deletes it.
namespace common::util {

// The command that deletes a folder. It tries several times: a program can't be deleted while it runs.
std::wstring commandRemoving(const std::filesystem::path& folder);

// For a main process that ends for good, unless "NoDel" is set. In user mode, this removes the client. With a
// Windows service, the process checker does that, and this removes only the session's first folder, as the
// user.
void cleanUpApplicationFiles(IParams& params, bool isAgent);

// For a process with an administrator's rights: ends all other programs of the folder, and removes the folder
// and an agent's registry entries.
void removeInstallation(IParams& params, bool isAgent);

// Removes all entries by which Windows starts programs of this folder. A user could put another program there
// when the folder is gone.
void removeStarts();

// The name of the service of the agent in a folder, or empty. The company must be part of the name: a service
// with another company's name removes itself.
std::wstring findAgentsService(const std::filesystem::path& folder, const std::string& company = {});

} // namespace common::util
