#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

// The end of an installation. A service removes its own folder. A client of its user's leaves that to a
// command.
namespace common::util {

// Tries for some time, since a program that runs can't be deleted.
std::wstring commandRemoving(const std::filesystem::path& folder);

// For a main process that ends for good, unless "NoDel" is set. Where a service has begun as its user's
// client, the first folder goes with that user's rights.
void cleanUpApplicationFiles(IParams& params, bool isAgent);

// With an administrator's rights: ends all other programs of the folder and removes it, with an agent's
// registry entries.
void removeInstallation(IParams& params, bool isAgent);

// Has Windows start nothing of this folder any more: a user could put another program there once it is gone.
void removeStarts();

// The service of the agent in a folder; empty when there is none. It may have any name that has the company's
// in it: one that is named after another removes itself.
std::wstring findAgentsService(const std::filesystem::path& folder, const std::string& company = {});
// The provider of the logon screen. The agents of other companies keep it.
void removeCredentialProvider(IParams& params);

} // namespace common::util
