#pragma once

// The version information in a program file.
// Real for the client's own programs, which have it in their section ".version". Fails for other files.

#include "windef.h"

struct VS_FIXEDFILEINFO {
    DWORD dwSignature;
    DWORD dwStrucVersion;
    DWORD dwFileVersionMS;
    DWORD dwFileVersionLS;
};

// Returns 0 when there is no information.
DWORD GetFileVersionInfoSizeW(LPCWSTR path, DWORD* handle);
BOOL GetFileVersionInfoW(LPCWSTR path, DWORD handle, DWORD size, void* data);
BOOL VerQueryValueW(const void* data, LPCWSTR what, void** value, UINT* size);
