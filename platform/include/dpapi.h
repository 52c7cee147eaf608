#pragma once

// Encrypts data for one account of this machine.
// Real, on OpenSSL; the accounts are those of the simulated machine.

#include "windef.h"

struct DATA_BLOB {
    DWORD cbData;
    BYTE* pbData;
};

struct CRYPTPROTECT_PROMPTSTRUCT;

// With this flag, every account of the machine can decrypt the data.
constexpr DWORD CRYPTPROTECT_LOCAL_MACHINE = 4;

// The entropy is optional, but decryption needs the same one. Description, prompt and other flags are not
// supported: pass null and 0. The caller releases the output with LocalFree.
BOOL CryptProtectData(const DATA_BLOB* data, LPCWSTR description, const DATA_BLOB* entropy, void* reserved,
                      CRYPTPROTECT_PROMPTSTRUCT* prompt, DWORD flags, DATA_BLOB* output);
BOOL CryptUnprotectData(const DATA_BLOB* data, LPWSTR* description, const DATA_BLOB* entropy, void* reserved,
                        CRYPTPROTECT_PROMPTSTRUCT* prompt, DWORD flags, DATA_BLOB* output);

// Encrypts memory in place, for this process. The size must be a multiple of the block size.
constexpr DWORD CRYPTPROTECTMEMORY_BLOCK_SIZE = 16;
constexpr DWORD CRYPTPROTECTMEMORY_SAME_PROCESS = 0;
BOOL CryptProtectMemory(void* data, DWORD size, DWORD flags);
BOOL CryptUnprotectMemory(void* data, DWORD size, DWORD flags);
