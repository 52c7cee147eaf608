#pragma once

#include "windef.h"

// For a thread that waits for the end of a process and other events at the same time. The descriptor is
// readable when the process has ended, and belongs to the handle. Returns -1 when the process had already
// ended, or when the handle is of another kind.
int processDescriptor(HANDLE process);
