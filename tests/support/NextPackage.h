#pragma once

#include <filesystem>
#include <string>

#include "common/Constants.h"
#include "system/FileVersion.h"
#include "text/Text.h"

// The version of the programs in the servers' package for updates.
inline const std::string nextVersion = "6" + std::string(common::clientVersion).substr(1);

// The version of the agent in this folder, or an empty text without an agent.
inline std::string agentVersion(const std::filesystem::path& folder) {
    return getFileVersion(text::toWide((folder / "VeyradeskUnattended.exe").string()));
}
