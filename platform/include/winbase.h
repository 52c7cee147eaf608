#pragma once

// Handles, errors, processes and named objects.
// Real, on /proc and kill; named objects live inside the simulated machine.

#include "windef.h"
#include "winerror.h"

// The last error is kept for each thread.
DWORD GetLastError();
void SetLastError(DWORD error);

BOOL CloseHandle(HANDLE handle);

DWORD GetCurrentProcessId();
DWORD GetCurrentThreadId();
