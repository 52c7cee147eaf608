#pragma once

#include <optional>
#include <string>

#include "windows.h"

// The system's name and version, from the system's answers about itself.
namespace common {

struct OsFacts {
    OSVERSIONINFOEXW version{};
    // Old systems have no suites and no type.
    bool isExtended = true;
    DWORD product = 0;
    WORD architecture = PROCESSOR_ARCHITECTURE_INTEL;
    bool isServerR2 = false;
    // The type from the registry, for old systems.
    std::wstring registeredType;
};

// Nothing when the system does not tell its version.
std::optional<OsFacts> readOsFacts();

// Ends with a blank: the servers know computers by this name.
std::wstring composeOsName(const OsFacts& facts);
// Calls `hasHotfix` for Windows NT 4.0 with Service Pack 6: with the hotfix it is Service Pack 6a.
std::wstring composeOsVersion(const OSVERSIONINFOW& version, bool hasHotfix);

} // namespace common
