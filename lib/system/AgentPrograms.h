#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace common::util {

// Has the agents of this computer, each in a folder named after its company. Throws where there is no place
// for programs.
std::filesystem::path agentsFolder();
// Theirs, and not what removals have left beside them for users to write to.
std::vector<std::filesystem::path> findAgents();

// Where the registry keeps what the agents share, and below it what one company's agent is known by.
inline constexpr char agentsKey[] = "SOFTWARE\\Veyradesk Remote Support Unattended";
std::string agentKey(const std::string& company);

// Of the agent in a folder of its own; empty when none is there, or one that knows no version.
std::string agentVersion(const std::filesystem::path& folder);
// The newest of this program and all agents of the computer.
std::string newestVersionHere();

// Where a package works in an agent's folder.
std::filesystem::path updateFolder(const std::filesystem::path& folder);
// Has the programs that an update has replaced, until the new agent has come to work; and the settings, where
// it has brought new ones.
std::filesystem::path replacedPrograms(const std::filesystem::path& folder);
// A file that tells the package so.
std::filesystem::path proofOfUpdate(const std::filesystem::path& folder);

// What comes in the place of a new agent whose package does not come to its end.
enum class Trial : char {
    // It stays.
    Over = '0',
    // Nothing: who has asked for a first one has heard that it failed, or has called it off.
    First = '1',
    // The replaced programs and settings.
    Update = '2',
    // They have begun to come back, and the rest follows whatever works meanwhile.
    Back = '3'
};
Trial trialOf(const std::filesystem::path& folder);
// It is on the disk then. False when it can't be written.
bool setTrial(const std::filesystem::path& folder, Trial trial);

// Puts a program into a folder. The one that stood there moves to another place on the same disk: where it
// runs, it can neither be replaced nor deleted.
bool replaceProgram(const std::filesystem::path& fresh, const std::filesystem::path& folder,
                    const std::filesystem::path& former);
// Puts back what is on trial, and removes all else that a package has left. False when something is still to
// come back, or nothing ever is.
bool undoUpdate(const std::filesystem::path& folder);
// Ends the trial, unless it has failed: the new agent stays. Removes all that a package has left, but what
// others hold.
void settleUpdate(const std::filesystem::path& folder);
// The file that a package keeps locked while it works on the agent in this folder.
std::filesystem::path packageLock(std::filesystem::path folder);

} // namespace common::util
