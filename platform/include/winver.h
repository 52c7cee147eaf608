#pragma once

// What a program file tells about itself.
// Real for the version of the client's own programs, which stands in their section ".version". Refused for
// the rest: others carry no such thing here.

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
