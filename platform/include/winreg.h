#pragma once

// The registry.
// Simulated: tables of the machine, which all its processes share. Names keep their upper and lower case, but
// searches ignore it. The flag for the 64-bit view is accepted and has no effect.

#include "windef.h"

using HKEY = HANDLE;
using REGSAM = DWORD;
// Unsigned here, like the error codes.
using LSTATUS = DWORD;

inline const HKEY HKEY_CLASSES_ROOT = reinterpret_cast<HKEY>(ULONG_PTR{0x80000000});
// The registry of the user as whom the thread acts.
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
// The key is deleted at the next restart.
constexpr DWORD REG_OPTION_VOLATILE = 1;

constexpr DWORD REG_CREATED_NEW_KEY = 1;
constexpr DWORD REG_OPENED_EXISTING_KEY = 2;

// Data sizes are in bytes. Texts include their final zero. Functions that end in W use wide characters, those
// in A use UTF-8. Both can read the same values.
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
// Returns the registry of the user as whom the thread acts, also during an impersonation.
LSTATUS RegOpenCurrentUser(REGSAM access, HKEY* result);
LSTATUS RegCloseKey(HKEY key);

// Without enough room for the data, `size` receives the needed size.
LSTATUS RegQueryValueExW(HKEY key, LPCWSTR name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LSTATUS RegQueryValueExA(HKEY key, LPCSTR name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LSTATUS RegSetValueExW(HKEY key, LPCWSTR name, DWORD reserved, DWORD type, const BYTE* data, DWORD size);
LSTATUS RegDeleteValueW(HKEY key, LPCWSTR name);

// Deletes a key without subkeys.
LSTATUS RegDeleteKeyExA(HKEY key, LPCSTR path, REGSAM view, DWORD reserved);
LSTATUS RegDeleteKeyExW(HKEY key, LPCWSTR path, REGSAM view, DWORD reserved);
LSTATUS RegDeleteKeyW(HKEY key, LPCWSTR path);
// Deletes a key with everything below it. Without a path, only deletes the contents of `key`.
LSTATUS RegDeleteTreeA(HKEY key, LPCSTR path);

// `length` is in characters: the size of the buffer with the final zero, then the length of the name without
// it.
LSTATUS RegEnumKeyExW(HKEY key, DWORD index, LPWSTR name, DWORD* length, DWORD* reserved, LPWSTR keyClass,
                      DWORD* classLength, void* lastWriteTime);
LSTATUS RegEnumValueW(HKEY key, DWORD index, LPWSTR name, DWORD* length, DWORD* reserved, DWORD* type,
                      BYTE* data, DWORD* size);

// Restarts the simulated machine and returns at once. The restart also ends the caller. No other operation is
// supported.
constexpr DWORD SHTDN_REASON_MAJOR_LEGACY_API = 0x00070000;
BOOL InitiateSystemShutdownExW(LPWSTR machine, LPWSTR message, DWORD timeout, BOOL forceAppsClosed,
                               BOOL rebootAfterShutdown, DWORD reason);
