#pragma once

// Network drives.
// Real.

#include "windef.h"

constexpr DWORD UNIVERSAL_NAME_INFO_LEVEL = 1;
struct UNIVERSAL_NAME_INFOW {
    LPWSTR lpUniversalName;
};
// Where a network drive leads, as in "server:/folder". With ERROR_MORE_DATA `size` tells what is needed, in
// bytes.
DWORD WNetGetUniversalNameW(LPCWSTR path, DWORD level, void* buffer, DWORD* size);
