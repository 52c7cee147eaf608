#pragma once

// What a program file tells about itself.
// Refused: programs carry no such thing here.

#include "windef.h"

struct VS_FIXEDFILEINFO {
    DWORD dwSignature;
    DWORD dwStrucVersion;
    DWORD dwFileVersionMS;
    DWORD dwFileVersionLS;
};

// 0 when there is nothing.
DWORD GetFileVersionInfoSizeW(LPCWSTR path, DWORD* handle);
BOOL GetFileVersionInfoW(LPCWSTR path, DWORD handle, DWORD size, void* data);
BOOL VerQueryValueW(const void* data, LPCWSTR what, void** value, UINT* size);
