#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

// The end of an installation. A service removes its own, as its last work. A client without one has no rights
// to that, and leaves it to a command of its user's.
namespace common::util {

// Removes the folder, and tries for some time, since a program that runs can't be deleted. One line, and no
// file that others could change.
std::wstring commandRemoving(const std::filesystem::path& folder);

// For a main process that ends for good. Without a service it starts that command for its own folder, unless
// the parameter "NoDel" is set. Where its service had begun elsewhere, that folder goes as its owner, or
// stays until their next client begins.
void cleanUpApplicationFiles(IParams& params, bool isAgent);

// With an administrator's rights: ends all other programs of the running program's folder, has Windows start
// none of them again, and removes the folder. With an agent, its registry entries go too; any other client
// may have been told of a company whose agent stays.
void removeInstallation(IParams& params, bool isAgent);

// Has Windows start nothing of the running program's folder any more, by whatever name it knows it. Else
// whoever made a program in the place of ours would have it run, once the folder is gone.
void removeStarts();

// The service of the agent in a folder; empty when there is none. It may have any name that has the company's
// in it: one that is named after another removes itself.
std::wstring findAgentsService(const std::filesystem::path& folder, const std::string& company = {});
// The provider of the logon screen. The agents of other companies keep it.
void removeCredentialProvider(IParams& params);

} // namespace common::util
