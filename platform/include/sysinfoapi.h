#pragma once

// The system's own folders.
// Simulated: they lie in the folder of the simulated machine.

#include "windef.h"

// Returns the length of the path, or the size it needs when the buffer is too small. 0 is a failure.
UINT GetSystemDirectoryW(LPWSTR path, UINT size);
