#pragma once

// Network drives.
// Real.

#include "windef.h"

constexpr DWORD UNIVERSAL_NAME_INFO_LEVEL = 1;
struct UNIVERSAL_NAME_INFOW {
    LPWSTR lpUniversalName;
};
// The server and folder of a network drive, for example "server:/folder". With ERROR_MORE_DATA, `size` has
// the needed size in bytes.
DWORD WNetGetUniversalNameW(LPCWSTR path, DWORD level, void* buffer, DWORD* size);
