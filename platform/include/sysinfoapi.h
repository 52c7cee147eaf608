#pragma once

// The computer, its version of Windows, and the system folders.
// Simulated: a 32-bit system. The machine's settings have version, name and folders. A new machine has
// Windows 10 Pro, build 19045.

#include "windef.h"

// Returns the length of the path, or the needed size when the buffer is too small. 0 means failure.
UINT GetSystemDirectoryW(LPWSTR path, UINT size);

// On a 64-bit system, shows a 32-bit process the 64-bit system folder. Fails here, since this system has 32
// bits.
BOOL Wow64DisableWow64FsRedirection(void** before);
BOOL Wow64RevertWow64FsRedirection(void* before);

// Milliseconds since the start of the computer.
std::uint64_t GetTickCount64();

constexpr DWORD MAX_COMPUTERNAME_LENGTH = 15;

// `size` has the size of the buffer, then the length of the name without the final zero.
BOOL GetComputerNameA(LPSTR name, DWORD* size);

constexpr DWORD VER_PLATFORM_WIN32s = 0;
constexpr DWORD VER_PLATFORM_WIN32_WINDOWS = 1;
constexpr DWORD VER_PLATFORM_WIN32_NT = 2;

constexpr BYTE VER_NT_WORKSTATION = 1;
constexpr BYTE VER_NT_DOMAIN_CONTROLLER = 2;
constexpr BYTE VER_NT_SERVER = 3;

constexpr WORD VER_SUITE_ENTERPRISE = 0x0002;
constexpr WORD VER_SUITE_DATACENTER = 0x0080;
constexpr WORD VER_SUITE_PERSONAL = 0x0200;
constexpr WORD VER_SUITE_BLADE = 0x0400;

struct OSVERSIONINFOW {
    DWORD dwOSVersionInfoSize;
    DWORD dwMajorVersion;
    DWORD dwMinorVersion;
    DWORD dwBuildNumber;
    DWORD dwPlatformId;
    WCHAR szCSDVersion[128];
};
struct OSVERSIONINFOEXW : OSVERSIONINFOW {
    WORD wSuiteMask;
    BYTE wProductType;
};

// Old versions of Windows only fill the short record. The size tells which record it is.
BOOL GetVersionExW(OSVERSIONINFOW* version);

BOOL GetProductInfo(DWORD major, DWORD minor, DWORD servicePackMajor, DWORD servicePackMinor, DWORD* product);

constexpr WORD PROCESSOR_ARCHITECTURE_INTEL = 0;
constexpr WORD PROCESSOR_ARCHITECTURE_ARM = 5;
constexpr WORD PROCESSOR_ARCHITECTURE_IA64 = 6;
constexpr WORD PROCESSOR_ARCHITECTURE_AMD64 = 9;

struct SYSTEM_INFO {
    WORD wProcessorArchitecture;
    DWORD dwNumberOfProcessors;
};

void GetNativeSystemInfo(SYSTEM_INFO* information);

enum LOGICAL_PROCESSOR_RELATIONSHIP { RelationProcessorCore = 0 };
struct SYSTEM_LOGICAL_PROCESSOR_INFORMATION {
    ULONG_PTR ProcessorMask;
    LOGICAL_PROCESSOR_RELATIONSHIP Relationship;
};
// Real. Returns one record for each core. The size is in bytes.
BOOL GetLogicalProcessorInformation(SYSTEM_LOGICAL_PROCESSOR_INFORMATION* records, DWORD* size);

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
