#pragma once

#include <string>

#include "system/OsName.h"

// Which system this is, in the library's own numbers.
struct QDMOSVersion {
    static constexpr unsigned preinstallation = 7;

    unsigned environment = 0;
    unsigned family = 0;
    unsigned edition = 0;
};

QDMOSVersion QDMGetOSVersion(const common::OsFacts& facts, bool isPreinstallation);
// Of this computer; nothing when it does not tell.
QDMOSVersion QDMGetOSVersion();
std::string QDMGetOSName(const QDMOSVersion& version);
