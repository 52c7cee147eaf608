#pragma once

#include <optional>
#include <string>

#include "windows.h"

// How the system calls itself, and in which version, from what it answers about itself.
namespace common {

struct OsFacts {
    OSVERSIONINFOEXW version{};
    // Old systems tell no suites and no type.
    bool isExtended = true;
    DWORD product = 0;
    WORD architecture = PROCESSOR_ARCHITECTURE_INTEL;
    bool isServerR2 = false;
    // What the registry has for it, which old systems tell in no other way.
    std::wstring registeredType;
};

// Nothing when the system does not even tell its version.
std::optional<OsFacts> readOsFacts();

// With the blank at its end: computers are known by it.
std::wstring composeOsName(const OsFacts& facts);
// `hasHotfix` is asked for Windows NT 4.0 with Service Pack 6, which another one completes.
std::wstring composeOsVersion(const OSVERSIONINFOW& version, bool hasHotfix);

} // namespace common
