#pragma once

#include <string>

#include "system/OsName.h"

// The version of Windows, in the library's own numbers.
struct QDMOSVersion {
    static constexpr unsigned preinstallation = 7;

    unsigned environment = 0;
    unsigned family = 0;
    unsigned edition = 0;
};

QDMOSVersion QDMGetOSVersion(const common::OsFacts& facts, bool isPreinstallation);
// The version of this computer's system. Empty when it can't be read.
QDMOSVersion QDMGetOSVersion();
std::string QDMGetOSName(const QDMOSVersion& version);
