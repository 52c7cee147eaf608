#pragma once

// Handles, errors and memory that the system hands out, and acting as another account.
// Real, but for the accounts: they are those of the simulated machine.

#include "processthreadsapi.h"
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

// At this computer's screen, with the everyday rights of an administrator; or as if from another computer,
// with all of them. The caller closes the token. Blocks, elsewhere for as long as it takes to ask the
// network.
constexpr DWORD LOGON32_LOGON_INTERACTIVE = 2;
constexpr DWORD LOGON32_LOGON_NETWORK = 3;
constexpr DWORD LOGON32_PROVIDER_DEFAULT = 0;
constexpr DWORD LOGON32_PROVIDER_WINNT50 = 3;
BOOL LogonUserW(LPCWSTR user, LPCWSTR domain, LPCWSTR password, DWORD type, DWORD provider, HANDLE* token);

// Starts a program as somebody who may sign in here, in this process's session.
BOOL CreateProcessWithLogonW(LPCWSTR user, LPCWSTR domain, LPCWSTR password, DWORD logonFlags,
                             LPCWSTR application, LPWSTR commandLine, DWORD flags, void* environment,
                             LPCWSTR currentDirectory, STARTUPINFOW* startup,
                             PROCESS_INFORMATION* information);

constexpr DWORD ES_SYSTEM_REQUIRED = 1;
constexpr DWORD ES_DISPLAY_REQUIRED = 2;
// As if somebody had just touched the computer: the screen stays on.
DWORD SetThreadExecutionState(DWORD state);

// Memory that processes share by a name, of which "Local\..." belongs to the session. It begins with zeros,
// is for the same account only, and goes with the process that has made it.
constexpr DWORD PAGE_READWRITE = 0x04;
constexpr DWORD FILE_MAP_WRITE = 0x0002;
constexpr DWORD FILE_MAP_ALL_ACCESS = 0x000F001F;
// The file is INVALID_HANDLE_VALUE. When the name exists, one gets what is there, and ERROR_ALREADY_EXISTS.
HANDLE CreateFileMappingW(HANDLE file, SECURITY_ATTRIBUTES* attributes, DWORD protection, DWORD sizeHigh,
                          DWORD sizeLow, LPCWSTR name);
HANDLE OpenFileMappingW(DWORD access, BOOL inheritHandle, LPCWSTR name);
// Fails when there is less than that. All of it for a size of 0.
void* MapViewOfFile(HANDLE mapping, DWORD access, DWORD offsetHigh, DWORD offsetLow, SIZE_T size);
BOOL UnmapViewOfFile(const void* address);
