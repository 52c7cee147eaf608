#pragma once

#include <filesystem>
#include <string>

namespace common::util {

// Has the agents of this computer, each in a folder named after its company. Throws where there is no place
// for programs.
std::filesystem::path agentsFolder();

// Where the registry keeps what one company's agent is known by.
std::string agentKey(const std::string& company);

// Of the agent in a folder of its own; empty when none is there, or one that knows no version.
std::string agentVersion(const std::filesystem::path& folder);
// The newest of this computer.
std::string newestAgentVersion();

} // namespace common::util
