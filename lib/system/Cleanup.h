#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

// The end of an installation: its folder is removed after its last process has ended.
namespace common::util {

// Removes the folder, and tries for some time, since a program that runs can't be deleted. One line, and no
// file: the system account runs it, and whoever could write into the file would get its rights.
std::wstring commandRemoving(const std::filesystem::path& folder);

// An agent's update that is under way would go on without it, and keep the folder.
void endUpdate();

// All that run from the running program's folder but itself. Any user can start them, and what runs can't be
// deleted.
void endPrograms();

// Has Windows start nothing of the running program's folder any more, by whatever name it knows it. Else
// whoever made a program in the place of ours would have it run, once the folder is gone.
void removeStarts();

// Starts that for the running program's own folder, unless the parameter "NoDel" is set. The folder
// where a session's service had begun goes as its user, or stays until their next client begins. False when
// it fails; no file is removed then. With an agent, its registry entries go too; any other client may have
// been told of a company whose agent stays.
bool cleanUpApplicationFiles(IParams& params, bool isAgent);

// That of a session which has ended without it, with the programs that lie elsewhere for it.
void removeNeedlessService(const std::wstring& service);

// Windows removes a folder by its path, and whoever writes there could lead it elsewhere. So what the users'
// windows write to goes first, after they have ended. False when somebody keeps it there: the rest then waits
// for the next start of the computer.
bool removeUsersFiles();

// An agent's service is what always comes back, and so it is the service that removes an agent: from its next
// start on, it deletes the company's entries in the registry, the running program's folder, and then itself.
// That takes no room on the disk, and nobody else does it, who might still be at it when the next agent
// comes. False where there is no such service, or "NoDel" is set. In any case the provider of the logon
// screen goes, unless another agent uses it.
bool decideRemoval(IParams& params, const std::wstring& service);
// The service of the agent in a folder, also when it already removes that; empty when there is none. It may
// have any name that has the company's in it: one that is named after another removes itself.
std::wstring findAgentsService(const std::filesystem::path& folder, const std::string& company = {});
// For a service that does not run.
void startRemoval(const std::wstring& service);
// The agents of other companies keep it.
void removeCredentialProvider(IParams& params);
// What else lies elsewhere.
void forgetAgent(const IParams& params);

} // namespace common::util
