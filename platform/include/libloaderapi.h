#pragma once

// The files that a process runs from, and what they carry.
// Real.

#include "windef.h"

// The executable of this process; `module` must be null. Returns the length, cut to the buffer.
DWORD GetModuleFileNameW(HMODULE module, LPWSTR path, DWORD size);

// A module that is to join this process, by its full path. It stays until it is freed as often as it was
// loaded.
HMODULE LoadLibraryW(LPCWSTR path);
BOOL FreeLibrary(HMODULE module);
// Null when the module exports nothing of this name. The caller knows its type.
void* GetProcAddress(HMODULE module, LPCSTR name);

// Data that a program carries, by type and number. `module` must be null: the executable of this process.
using HRSRC = const void*;
using HGLOBAL = const void*;
inline LPCWSTR MAKEINTRESOURCEW(int number) {
    return reinterpret_cast<LPCWSTR>(static_cast<ULONG_PTR>(number));
}
inline const LPCWSTR RT_RCDATA = MAKEINTRESOURCEW(10);
HRSRC FindResourceW(HMODULE module, LPCWSTR name, LPCWSTR type);
HGLOBAL LoadResource(HMODULE module, HRSRC resource);
const void* LockResource(HGLOBAL loaded);
DWORD SizeofResource(HMODULE module, HRSRC resource);
