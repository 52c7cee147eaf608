#pragma once

// A user's environment: texts in the form NAME=value, each with a final zero, and one more zero at the end.
// Real: the host's environment, with the variables of the user's session.

#include "windef.h"

BOOL CreateEnvironmentBlock(void** environment, HANDLE token, BOOL inherit);
BOOL DestroyEnvironmentBlock(void* environment);

// The folder that contains all user folders. `size` is in characters.
BOOL GetProfilesDirectoryW(LPWSTR path, DWORD* size);
