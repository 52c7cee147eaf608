#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

namespace common::util {

// The folder of this computer's agents. Each agent has a folder in it, named after its company. Throws when
// Windows has no folder for programs.
std::filesystem::path agentsFolder();

// The agents' registry key, and below it the key of one company's agent.
inline constexpr char agentsKey[] = "SOFTWARE\\Veyradesk Remote Support Unattended";
std::string agentKey(const std::string& company);

// The folder in which a package updates an agent. The agent's former files lie there in "old/". One of two
// empty files says what becomes of them:
//
//   undo       It comes back: not all of the new ones are in place.
//   on-trial   All are. It comes back, too, unless the new agent gives an answer.
//   neither    It goes.
//
// The package does it. When the package was killed, the process checker does it at its next start.
//
// What the servers have sent for the agent lies in this folder, too: settingsFile.
std::filesystem::path updateFolder(const std::filesystem::path& folder);
std::filesystem::path trialMark(const std::filesystem::path& folder);
std::filesystem::path settingsFile(const std::filesystem::path& folder);
// Removes these settings from the registry, where the agent would read their former values first.
void outrankRegistry(const IParams& settings);
// Adds what the servers have sent to the agent's own parameters, at the first start of the new programs.
// Returns false when they can't be written.
bool takeSettings(const std::filesystem::path& folder);

// Replaces files in an agent's folder by others on the same disk. Programs that run go on with the old files.
// Returns false when a file can't be replaced.
bool replaceFiles(const std::filesystem::path& fresh, const std::filesystem::path& folder);
// Brings the former files back, and removes all that the package has left. Returns whether there was anything
// to bring back.
bool undoUpdate(const std::filesystem::path& folder);
// Keeps the new agent, and removes the former files.
void settleUpdate(const std::filesystem::path& folder);

// An empty file that says that the agent is to be removed. It counts again after a crash.
std::filesystem::path removalMark(const std::filesystem::path& folder);

// An empty file that says that a package stops the agent's Windows service only to start it again. If the
// package is killed in between, Windows starts the service after some seconds.
std::filesystem::path restartMark(const std::filesystem::path& folder);

// The file that a package keeps locked while it works on the agent in this folder.
std::filesystem::path packageLock(std::filesystem::path folder);

} // namespace common::util
