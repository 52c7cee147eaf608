#pragma once

// The files that a process runs from.
// Real.

#include "windef.h"

// The executable of this process; `module` must be null. Returns the length, cut to the buffer.
DWORD GetModuleFileNameW(HMODULE module, LPWSTR path, DWORD size);
