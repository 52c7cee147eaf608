#pragma once

// The devices of the computer.
// Real: the PCI and USB devices, with their names from Debian's lists.

#include "guiddef.h"
#include "windef.h"

using HDEVINFO = void*;

constexpr DWORD DIGCF_PRESENT = 2;
constexpr DWORD DIGCF_ALLCLASSES = 4;

struct SP_DEVINFO_DATA {
    DWORD cbSize;
    // The index in the list.
    DWORD DevInst;
};

constexpr DWORD SPDRP_DEVICEDESC = 0;
constexpr DWORD SPDRP_CLASS = 7;

// Returns INVALID_HANDLE_VALUE when there is no list.
HDEVINFO SetupDiGetClassDevsW(const GUID* kind, LPCWSTR enumerator, HWND parent, DWORD flags);
BOOL SetupDiEnumDeviceInfo(HDEVINFO devices, DWORD index, SP_DEVINFO_DATA* device);
// Texts have a final zero. Sizes are in bytes.
BOOL SetupDiGetDeviceRegistryPropertyW(HDEVINFO devices, SP_DEVINFO_DATA* device, DWORD property, DWORD* type,
                                       BYTE* buffer, DWORD size, DWORD* needed);
BOOL SetupDiDestroyDeviceInfoList(HDEVINFO devices);
