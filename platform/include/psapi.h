#pragma once

// Files of other processes.
// Real.

#include "windef.h"

// The executable of a process; `module` must be null.
DWORD GetModuleFileNameExW(HANDLE process, HMODULE module, LPWSTR path, DWORD size);
