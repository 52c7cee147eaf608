#pragma once

#include <string>

#include "common/Constants.h"
#include "support/Built.h"
#include "support/HelperPackage.h"

// Of the package that the service hands out for updates, and of the programs in it.
inline const std::string nextVersion = "6" + std::string(common::clientVersion).substr(1);

// The same programs as a package that is newer than they are: it is taken again and again.
inline std::filesystem::path copyAsNewest(const std::filesystem::path& copy) {
    return copyAsVersion(built("tools/next-updater.exe"), nextVersion, "7" + nextVersion.substr(1), copy);
}
