#pragma once

// Functions to wait, and named objects that processes share.
// Real. Names are only known inside this simulated machine. An object disappears with its last handle.

#include "windef.h"

struct SECURITY_ATTRIBUTES;

constexpr DWORD SYNCHRONIZE = 0x00100000;
constexpr DWORD MUTEX_ALL_ACCESS = 0x001F0001;

constexpr DWORD WAIT_OBJECT_0 = 0;
// The caller has got the mutex, but its former owner ended without releasing it.
constexpr DWORD WAIT_ABANDONED = 0x80;
constexpr DWORD WAIT_TIMEOUT = 258;
constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
void Sleep(DWORD milliseconds);

// The owner is a thread. The mutex is released when that ends. Opening an existing mutex needs all access
// rights to it.
HANDLE CreateMutexA(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCSTR name);
HANDLE CreateMutexW(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCWSTR name);
HANDLE OpenMutexA(DWORD access, BOOL inheritHandle, LPCSTR name);
BOOL ReleaseMutex(HANDLE mutex);

// The only event that can be opened is that of the logon screen. It tells whether a credential provider is
// loaded.
constexpr DWORD EVENT_MODIFY_STATE = 0x0002;
HANDLE OpenEventW(DWORD access, BOOL inheritHandle, LPCWSTR name);
