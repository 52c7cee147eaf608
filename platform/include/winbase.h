#pragma once

// Handles, errors and memory that the system hands out.
// Real.

#include "windef.h"
#include "winerror.h"

// The last error is kept for each thread.
DWORD GetLastError();
void SetLastError(DWORD error);

BOOL CloseHandle(HANDLE handle);

// Releases what a call asks to be released this way. Null is allowed; the result is null.
void* LocalFree(void* memory);
void* GlobalFree(void* memory);

// All memory stays where it is here, and locking it only gives the address.
constexpr UINT GMEM_MOVEABLE = 0x0002;
HANDLE GlobalAlloc(UINT flags, SIZE_T size);
void* GlobalLock(HANDLE memory);
BOOL GlobalUnlock(HANDLE memory);
