#pragma once

// The folders of a user.
// Simulated: each account has a profile in the machine's folder.

#include "windef.h"
#include "winerror.h"

constexpr int CSIDL_LOCAL_APPDATA = 0x1C;
constexpr int CSIDL_WINDOWS = 0x24;
constexpr int CSIDL_SYSTEM = 0x25;
constexpr int CSIDL_PROGRAM_FILES = 0x26;

// Returns a folder of the caller. The buffer needs room for MAX_PATH characters. The folder always exists,
// also without `create`.
BOOL SHGetSpecialFolderPathW(HWND owner, LPWSTR path, int folder, BOOL create);
// Returns one of three system folders. The buffer needs the same room.
HRESULT SHGetFolderPathW(HWND owner, int folder, HANDLE token, DWORD flags, LPWSTR path);
