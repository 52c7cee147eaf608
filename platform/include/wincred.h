#pragma once

// The credential manager: user names and secrets that an account keeps on this machine.
// Real; encrypted at rest.

#include "windef.h"

constexpr DWORD CRED_TYPE_GENERIC = 1;
constexpr DWORD CRED_PERSIST_LOCAL_MACHINE = 2;

struct CREDENTIALW {
    DWORD Flags;
    DWORD Type;
    LPWSTR TargetName;
    DWORD CredentialBlobSize;
    BYTE* CredentialBlob;
    DWORD Persist;
    LPWSTR UserName;
};

// Replaces the account's credential for the same target. Only generic ones that stay on this machine are
// kept.
BOOL CredWriteW(const CREDENTIALW* credential, DWORD flags);
// The caller releases the result with CredFree.
BOOL CredReadW(LPCWSTR target, DWORD type, DWORD flags, CREDENTIALW** credential);
void CredFree(void* credential);
