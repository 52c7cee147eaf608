#pragma once

// The executables of other processes.
// Real.

#include "windef.h"

// The path of a process's executable. `module` must be null.
DWORD GetModuleFileNameExW(HANDLE process, HMODULE module, LPWSTR path, DWORD size);
