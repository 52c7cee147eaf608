#pragma once

// Handles, errors, memory from Windows, and functions that act as another account.
// Real, except for the accounts, which are those of the simulated machine.

#include "processthreadsapi.h"
#include "windef.h"
#include "winerror.h"

// Each thread has its own last error.
DWORD GetLastError();
void SetLastError(DWORD error);

BOOL CloseHandle(HANDLE handle);

// Releases memory that Windows has returned. Null is allowed. The result is null.
void* LocalFree(void* memory);
void* GlobalFree(void* memory);

// Memory never moves here. Locking it only returns the address.
constexpr UINT GMEM_MOVEABLE = 0x0002;
HANDLE GlobalAlloc(UINT flags, SIZE_T size);
void* GlobalLock(HANDLE memory);
BOOL GlobalUnlock(HANDLE memory);

// An interactive logon has the normal rights of an administrator, and a network logon has all rights. The
// caller closes the token. The call blocks, on real Windows for as long as the network needs.
constexpr DWORD LOGON32_LOGON_INTERACTIVE = 2;
constexpr DWORD LOGON32_LOGON_NETWORK = 3;
constexpr DWORD LOGON32_PROVIDER_DEFAULT = 0;
constexpr DWORD LOGON32_PROVIDER_WINNT50 = 3;
BOOL LogonUserW(LPCWSTR user, LPCWSTR domain, LPCWSTR password, DWORD type, DWORD provider, HANDLE* token);

// Starts a program as another user, in the session of this process.
BOOL CreateProcessWithLogonW(LPCWSTR user, LPCWSTR domain, LPCWSTR password, DWORD logonFlags,
                             LPCWSTR application, LPWSTR commandLine, DWORD flags, void* environment,
                             LPCWSTR currentDirectory, STARTUPINFOW* startup,
                             PROCESS_INFORMATION* information);

constexpr DWORD ES_SYSTEM_REQUIRED = 1;
constexpr DWORD ES_DISPLAY_REQUIRED = 2;
// Keeps the screen on, as if a user had just touched the computer.
DWORD SetThreadExecutionState(DWORD state);

// Named memory that processes of one account share. A name with "Local\..." belongs to the session. The
// memory begins with zeros, and disappears with the process that has made it.
constexpr DWORD PAGE_READWRITE = 0x04;
constexpr DWORD FILE_MAP_WRITE = 0x0002;
constexpr DWORD FILE_MAP_ALL_ACCESS = 0x000F001F;
// The file must be INVALID_HANDLE_VALUE. When the name exists, returns the existing memory and sets
// ERROR_ALREADY_EXISTS.
HANDLE CreateFileMappingW(HANDLE file, SECURITY_ATTRIBUTES* attributes, DWORD protection, DWORD sizeHigh,
                          DWORD sizeLow, LPCWSTR name);
HANDLE OpenFileMappingW(DWORD access, BOOL inheritHandle, LPCWSTR name);
// Fails when the memory is smaller than the size. A size of 0 maps all of it.
void* MapViewOfFile(HANDLE mapping, DWORD access, DWORD offsetHigh, DWORD offsetLow, SIZE_T size);
BOOL UnmapViewOfFile(const void* address);
