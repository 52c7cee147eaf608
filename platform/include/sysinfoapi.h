#pragma once

// The computer, its system and the system's folders.
// Simulated: Windows 10, build 19045, Professional, 32 bits; its name and folders are the machine's.

#include "windef.h"

// Returns the length of the path, or the size it needs when the buffer is too small. 0 is a failure.
UINT GetSystemDirectoryW(LPWSTR path, UINT size);

// Shows a 32-bit process the system folder of a 64-bit system. Refused: this system has 32 bits.
BOOL Wow64DisableWow64FsRedirection(void** before);
BOOL Wow64RevertWow64FsRedirection(void* before);

// Milliseconds since the computer was started.
std::uint64_t GetTickCount64();

constexpr DWORD MAX_COMPUTERNAME_LENGTH = 15;

// `size` is the buffer's, then the name's without its closing zero.
BOOL GetComputerNameA(LPSTR name, DWORD* size);

constexpr BYTE VER_NT_WORKSTATION = 1;

struct OSVERSIONINFOEXW {
    DWORD dwOSVersionInfoSize;
    DWORD dwMajorVersion;
    DWORD dwMinorVersion;
    DWORD dwBuildNumber;
    BYTE wProductType;
};

BOOL GetVersionExW(OSVERSIONINFOEXW* version);

constexpr DWORD PRODUCT_PROFESSIONAL = 48;

BOOL GetProductInfo(DWORD major, DWORD minor, DWORD servicePackMajor, DWORD servicePackMinor, DWORD* product);

constexpr WORD PROCESSOR_ARCHITECTURE_INTEL = 0;

struct SYSTEM_INFO {
    WORD wProcessorArchitecture;
    DWORD dwNumberOfProcessors;
};

void GetNativeSystemInfo(SYSTEM_INFO* information);

struct MEMORYSTATUSEX {
    DWORD dwLength;
    std::uint64_t ullTotalPhys;
    std::uint64_t ullAvailPhys;
    // The address space of this process.
    std::uint64_t ullTotalVirtual;
    std::uint64_t ullAvailVirtual;
};

// Real.
BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status);
