#pragma once

// The executable and libraries of a process, and their resources.
// Real.

#include "windef.h"

// The path of this process's executable. `module` must be null. Returns the length. A long path is cut.
DWORD GetModuleFileNameW(HMODULE module, LPWSTR path, DWORD size);

// Loads a module by its full path. Each call needs one FreeLibrary.
HMODULE LoadLibraryW(LPCWSTR path);
BOOL FreeLibrary(HMODULE module);
// Returns null when the module has no function of this name. The caller must know its type.
void* GetProcAddress(HMODULE module, LPCSTR name);

// Finds data in the executable of this process, by type and number. `module` must be null.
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
