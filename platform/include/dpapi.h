#pragma once

// Data that only the account which protected it can read, on the same machine.
// Real, on OpenSSL; the accounts are those of the simulated machine.

#include "windef.h"

struct DATA_BLOB {
    DWORD cbData;
    BYTE* pbData;
};

struct CRYPTPROTECT_PROMPTSTRUCT;

// Every account of the machine can read what is protected with this flag.
constexpr DWORD CRYPTPROTECT_LOCAL_MACHINE = 4;

// The entropy is optional; only the same one gives the data back. There is no room for a description, no
// prompt and no other flag: these are null and 0. The caller releases the output with LocalFree.
BOOL CryptProtectData(const DATA_BLOB* data, LPCWSTR description, const DATA_BLOB* entropy, void* reserved,
                      CRYPTPROTECT_PROMPTSTRUCT* prompt, DWORD flags, DATA_BLOB* output);
BOOL CryptUnprotectData(const DATA_BLOB* data, LPWSTR* description, const DATA_BLOB* entropy, void* reserved,
                        CRYPTPROTECT_PROMPTSTRUCT* prompt, DWORD flags, DATA_BLOB* output);

// Encrypts memory in place, for this process. The size is a multiple of the block's.
constexpr DWORD CRYPTPROTECTMEMORY_BLOCK_SIZE = 16;
constexpr DWORD CRYPTPROTECTMEMORY_SAME_PROCESS = 0;
BOOL CryptProtectMemory(void* data, DWORD size, DWORD flags);
BOOL CryptUnprotectMemory(void* data, DWORD size, DWORD flags);
