#pragma once

// Signs in at a server with NTLM.
// Real, on GSSAPI, but only with a given user name and password. Users of the simulated machine have no
// account that a server knows, so signing in as the current user fails.

#include "windef.h"

using SECURITY_STATUS = LONG;
constexpr SECURITY_STATUS SEC_E_OK = 0;
constexpr SECURITY_STATUS SEC_I_CONTINUE_NEEDED = 0x00090312;
constexpr auto SEC_E_INTERNAL_ERROR = static_cast<SECURITY_STATUS>(0x80090304);
constexpr auto SEC_E_INVALID_TOKEN = static_cast<SECURITY_STATUS>(0x80090308);
constexpr auto SEC_E_LOGON_DENIED = static_cast<SECURITY_STATUS>(0x8009030C);
constexpr auto SEC_E_NO_CREDENTIALS = static_cast<SECURITY_STATUS>(0x8009030E);

struct SecHandle {
    ULONG_PTR dwLower;
    ULONG_PTR dwUpper;
};
using CredHandle = SecHandle;
using CtxtHandle = SecHandle;

constexpr ULONG SECBUFFER_VERSION = 0;
constexpr ULONG SECBUFFER_TOKEN = 2;
struct SecBuffer {
    ULONG cbBuffer;
    ULONG BufferType;
    void* pvBuffer;
};
struct SecBufferDesc {
    ULONG ulVersion;
    ULONG cBuffers;
    SecBuffer* pBuffers;
};

constexpr ULONG SEC_WINNT_AUTH_IDENTITY_UNICODE = 2;
struct SEC_WINNT_AUTH_IDENTITY_W {
    LPCWSTR User;
    ULONG UserLength;
    LPCWSTR Domain;
    ULONG DomainLength;
    LPCWSTR Password;
    ULONG PasswordLength;
    ULONG Flags;
};

constexpr ULONG SECPKG_CRED_OUTBOUND = 2;
// Without an identity, uses the account of the caller.
SECURITY_STATUS AcquireCredentialsHandleW(LPCWSTR principal, LPCWSTR package, ULONG use, void* logonId,
                                          const SEC_WINNT_AUTH_IDENTITY_W* identity, void* getKey,
                                          void* getKeyArgument, CredHandle* credentials, void* expiry);
SECURITY_STATUS FreeCredentialsHandle(CredHandle* credentials);

constexpr ULONG ISC_REQ_MUTUAL_AUTH = 0x00002;
constexpr ULONG ISC_REQ_REPLAY_DETECT = 0x00004;
constexpr ULONG ISC_REQ_SEQUENCE_DETECT = 0x00008;
constexpr ULONG ISC_REQ_CONFIDENTIALITY = 0x00010;
constexpr ULONG ISC_REQ_INTEGRITY = 0x10000;
constexpr ULONG ISC_REQ_ALLOCATE_MEMORY = 0x00100;
constexpr ULONG SECURITY_NETWORK_DREP = 0;
// Takes the server's token, if there is one, and returns the next token for the server. Release that with
// FreeContextBuffer.
SECURITY_STATUS InitializeSecurityContextW(CredHandle* credentials, CtxtHandle* context, LPCWSTR target,
                                           ULONG requirements, ULONG reserved, ULONG representation,
                                           SecBufferDesc* input, ULONG reservedToo, CtxtHandle* newContext,
                                           SecBufferDesc* output, ULONG* attributes, void* expiry);
SECURITY_STATUS DeleteSecurityContext(CtxtHandle* context);
SECURITY_STATUS FreeContextBuffer(void* buffer);
