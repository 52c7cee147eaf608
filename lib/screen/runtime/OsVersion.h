#pragma once

#include <string>

#include "system/OsName.h"

// Which system this is, as the library tells it: the environment in the lowest byte, then family and edition.
struct QDMOSVersion {
    static constexpr unsigned preinstallation = 7;

    unsigned environment = 0;
    unsigned family = 0;
    unsigned edition = 0;

    DWORD GetCode() const { return environment | family << 8 | edition << 16; }
};

QDMOSVersion QDMGetOSVersion(const common::OsFacts& facts, bool isPreinstallation);
// Of this computer; nothing when it does not tell.
QDMOSVersion QDMGetOSVersion();
std::string QDMGetOSName(const QDMOSVersion& version);
