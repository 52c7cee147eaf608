#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

namespace common::util {

// Has the agents of this computer, each in a folder named after its company. Throws where there is no place
// for programs.
std::filesystem::path agentsFolder();

// Where the registry keeps what the agents share, and below it what one company's agent is known by.
inline constexpr char agentsKey[] = "SOFTWARE\\Veyradesk Remote Support Unattended";
std::string agentKey(const std::string& company);

// Where a package works in an agent's folder. What has made way for its files lies there in "old/", and one
// of two empty files says what becomes of it:
//
//   undo       It comes back: not all of the new ones are in place.
//   on-trial   All are. It comes back, too, unless the new agent gives an answer.
//   neither    It goes.
//
// The package sees to that; where it was killed, the process checker does at its next start.
//
// What the servers say at an installation over an agent that is there lies beside them.
std::filesystem::path updateFolder(const std::filesystem::path& folder);
std::filesystem::path trialMark(const std::filesystem::path& folder);
std::filesystem::path settingsFile(const std::filesystem::path& folder);
// Removes these settings from the registry, where the agent would read their former values first.
void outrankRegistry(const IParams& settings);
// Adds that to the agent's own files, at the first start of the new programs. False when they can't be
// written.
bool takeSettings(const std::filesystem::path& folder);

// Puts files in the place of those in an agent's folder, on the same disk. Programs may run meanwhile: they
// go on as what they are. False when one can't be replaced.
bool replaceFiles(const std::filesystem::path& fresh, const std::filesystem::path& folder);
// Puts back what has made way, and removes all else that a package has left. Whether there was any.
bool undoUpdate(const std::filesystem::path& folder);
// The new agent stays, if it is on trial.
void settleUpdate(const std::filesystem::path& folder);

// An empty file in the folder of an agent that is to be removed, whatever ends whoever is at it.
std::filesystem::path removalMark(const std::filesystem::path& folder);

// The file that a package keeps locked while it works on the agent in this folder.
std::filesystem::path packageLock(std::filesystem::path folder);

} // namespace common::util
