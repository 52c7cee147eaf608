#pragma once

// The registry.
// Simulated: tables of the machine, seen by all its processes at once. Names keep their letter case and are
// found without regard to it. There is one view; the flag that chooses the 64-bit one is accepted.

#include "windef.h"

using HKEY = HANDLE;
using REGSAM = DWORD;
// Unsigned here, like the error codes it is compared with.
using LSTATUS = DWORD;

inline const HKEY HKEY_CLASSES_ROOT = reinterpret_cast<HKEY>(ULONG_PTR{0x80000000});
// The root of the thread's user.
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(ULONG_PTR{0x80000001});
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(ULONG_PTR{0x80000002});
inline const HKEY HKEY_USERS = reinterpret_cast<HKEY>(ULONG_PTR{0x80000003});

constexpr REGSAM KEY_QUERY_VALUE = 0x0001;
constexpr REGSAM KEY_SET_VALUE = 0x0002;
constexpr REGSAM KEY_ENUMERATE_SUB_KEYS = 0x0008;
constexpr REGSAM KEY_WOW64_64KEY = 0x0100;
constexpr REGSAM KEY_WOW64_32KEY = 0x0200;
constexpr REGSAM DELETE = 0x00010000;
constexpr REGSAM KEY_READ = 0x00020019;
constexpr REGSAM KEY_WRITE = 0x00020006;
constexpr REGSAM KEY_ALL_ACCESS = 0x000F003F;

constexpr DWORD REG_OPTION_NON_VOLATILE = 0;
// The key is gone after the next restart.
constexpr DWORD REG_OPTION_VOLATILE = 1;

constexpr DWORD REG_CREATED_NEW_KEY = 1;
constexpr DWORD REG_OPENED_EXISTING_KEY = 2;

// Data sizes are in bytes. Texts are counted with their closing zero: wide characters for the functions
// ending in W, UTF-8 for those in A; both read what the other wrote.
constexpr DWORD REG_NONE = 0;
constexpr DWORD REG_SZ = 1;
constexpr DWORD REG_EXPAND_SZ = 2;
constexpr DWORD REG_BINARY = 3;
constexpr DWORD REG_DWORD = 4;
constexpr DWORD REG_MULTI_SZ = 7;
constexpr DWORD REG_QWORD = 11;

struct SECURITY_ATTRIBUTES;

LSTATUS RegCreateKeyExW(HKEY key, LPCWSTR path, DWORD reserved, LPWSTR keyClass, DWORD options, REGSAM access,
                        const SECURITY_ATTRIBUTES* security, HKEY* result, DWORD* disposition);
LSTATUS RegOpenKeyExW(HKEY key, LPCWSTR path, DWORD options, REGSAM access, HKEY* result);
LSTATUS RegOpenKeyExA(HKEY key, LPCSTR path, DWORD options, REGSAM access, HKEY* result);
// The root of the thread's user, whom it may be impersonating.
LSTATUS RegOpenCurrentUser(REGSAM access, HKEY* result);
LSTATUS RegCloseKey(HKEY key);

// With `data` null or too small, `size` receives what is needed.
LSTATUS RegQueryValueExW(HKEY key, LPCWSTR name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LSTATUS RegQueryValueExA(HKEY key, LPCSTR name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LSTATUS RegSetValueExW(HKEY key, LPCWSTR name, DWORD reserved, DWORD type, const BYTE* data, DWORD size);
LSTATUS RegDeleteValueW(HKEY key, LPCWSTR name);

// Deletes a key without subkeys.
LSTATUS RegDeleteKeyExA(HKEY key, LPCSTR path, REGSAM view, DWORD reserved);
LSTATUS RegDeleteKeyExW(HKEY key, LPCWSTR path, REGSAM view, DWORD reserved);
LSTATUS RegDeleteKeyW(HKEY key, LPCWSTR path);
// Deletes a key with all below it; without a path, all that is in `key`.
LSTATUS RegDeleteTreeA(HKEY key, LPCSTR path);

// `length` is in characters: the buffer's with room for the closing zero, then the name's without it.
LSTATUS RegEnumKeyExW(HKEY key, DWORD index, LPWSTR name, DWORD* length, DWORD* reserved, LPWSTR keyClass,
                      DWORD* classLength, void* lastWriteTime);
LSTATUS RegEnumValueW(HKEY key, DWORD index, LPWSTR name, DWORD* length, DWORD* reserved, DWORD* type,
                      BYTE* data, DWORD* size);

// Returns at once. The restart ends the caller too; here it is one of the simulated machine, and nothing else
// can be asked for.
constexpr DWORD SHTDN_REASON_MAJOR_LEGACY_API = 0x00070000;
BOOL InitiateSystemShutdownExW(LPWSTR machine, LPWSTR message, DWORD timeout, BOOL forceAppsClosed,
                               BOOL rebootAfterShutdown, DWORD reason);
