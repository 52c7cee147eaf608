#pragma once

// Whether a debugger is attached to a process.
// Real.

#include "windef.h"

BOOL CheckRemoteDebuggerPresent(HANDLE process, BOOL* isPresent);
