#pragma once

// Whether a process is in the hands of a debugger.
// Real.

#include "windef.h"

BOOL CheckRemoteDebuggerPresent(HANDLE process, BOOL* isPresent);
