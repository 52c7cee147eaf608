#pragma once

#include "windef.h"

// For a thread that waits for the end of a process together with other things: readable once it has ended. It
// belongs to the handle. -1 when the process had ended before, or the handle is of another kind.
int processDescriptor(HANDLE process);
