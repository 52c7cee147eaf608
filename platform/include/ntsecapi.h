#pragma once

// Secrets of the machine, which only administrators can read.
// Real. They are stored encrypted.

#include "windef.h"

using NTSTATUS = LONG;
using LSA_HANDLE = void*;

constexpr NTSTATUS STATUS_SUCCESS = 0;
constexpr auto STATUS_ACCESS_DENIED = static_cast<NTSTATUS>(0xC0000022);
constexpr auto STATUS_OBJECT_NAME_NOT_FOUND = static_cast<NTSTATUS>(0xC0000034);

constexpr DWORD POLICY_GET_PRIVATE_INFORMATION = 0x00000004;
constexpr DWORD POLICY_CREATE_SECRET = 0x00000020;

// Lengths are in bytes, without a final zero.
struct LSA_UNICODE_STRING {
    WORD Length;
    WORD MaximumLength;
    LPWSTR Buffer;
};
struct LSA_OBJECT_ATTRIBUTES {
    ULONG Length;
};

NTSTATUS LsaOpenPolicy(const LSA_UNICODE_STRING* system, const LSA_OBJECT_ATTRIBUTES* attributes,
                       DWORD access, LSA_HANDLE* policy);
// Without data, the secret is deleted.
NTSTATUS LsaStorePrivateData(LSA_HANDLE policy, const LSA_UNICODE_STRING* name,
                             const LSA_UNICODE_STRING* data);
// Release the data with LsaFreeMemory.
NTSTATUS LsaRetrievePrivateData(LSA_HANDLE policy, const LSA_UNICODE_STRING* name, LSA_UNICODE_STRING** data);
NTSTATUS LsaFreeMemory(void* memory);
NTSTATUS LsaClose(LSA_HANDLE policy);
