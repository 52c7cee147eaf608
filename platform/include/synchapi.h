#pragma once

// Waiting, and the named objects that processes share.
// Real. Names are seen inside this simulated machine only; an object goes with its last handle.

#include "windef.h"

struct SECURITY_ATTRIBUTES;

constexpr DWORD SYNCHRONIZE = 0x00100000;
constexpr DWORD MUTEX_ALL_ACCESS = 0x001F0001;

constexpr DWORD WAIT_OBJECT_0 = 0;
// The caller has the mutex, and its former owner ended without giving it back.
constexpr DWORD WAIT_ABANDONED = 0x80;
constexpr DWORD WAIT_TIMEOUT = 258;
constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
void Sleep(DWORD milliseconds);

// It belongs to a thread, whose end frees it. Who finds one existing asks for all access to it.
HANDLE CreateMutexA(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCSTR name);
HANDLE CreateMutexW(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCWSTR name);
HANDLE OpenMutexA(DWORD access, BOOL inheritHandle, LPCSTR name);
BOOL ReleaseMutex(HANDLE mutex);

// Only what the system's logon screen tells by an event can be opened: whether a credential provider is
// loaded.
constexpr DWORD EVENT_MODIFY_STATE = 0x0002;
HANDLE OpenEventW(DWORD access, BOOL inheritHandle, LPCWSTR name);
