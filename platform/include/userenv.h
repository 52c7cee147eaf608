#pragma once

// A user's environment block: pairs NAME=value, each ended by a null character, and one more at the end.
// Real: the host's environment, with the names that belong to the user's session.

#include "windef.h"

BOOL CreateEnvironmentBlock(void** environment, HANDLE token, BOOL inherit);
BOOL DestroyEnvironmentBlock(void* environment);

// Has the folders of all users. `size` is in characters.
BOOL GetProfilesDirectoryW(LPWSTR path, DWORD* size);
