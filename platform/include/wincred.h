#pragma once

// The credential manager: stores user names and secrets of an account on this machine.
// Real. They are stored encrypted.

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

// Replaces the account's credential for the same target. Only supports generic credentials that stay on this
// machine.
BOOL CredWriteW(const CREDENTIALW* credential, DWORD flags);
// Release the result with CredFree.
BOOL CredReadW(LPCWSTR target, DWORD type, DWORD flags, CREDENTIALW** credential);
void CredFree(void* credential);
