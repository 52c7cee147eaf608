#pragma once

#include <filesystem>
#include <string>

#include "common/Constants.h"
#include "system/FileVersion.h"
#include "text/Text.h"

// Of the programs in the package that the service hands out for updates.
inline const std::string nextVersion = "6" + std::string(common::clientVersion).substr(1);

// Of the agent in this folder; empty when none is there.
inline std::string agentVersion(const std::filesystem::path& folder) {
    return getFileVersion(text::toWide((folder / "VeyradeskUnattended.exe").string()));
}
