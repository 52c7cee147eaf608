#pragma once

// The functions of PasswordPrivacyDll.dll, which stores sign-ins and can use them at the logon screen. The
// client loads it when it is needed. These are the types of its functions.

// A buffer for a text. The size includes the final zero.
struct VdkBuffer {
    wchar_t* text;
    int capacity;
};

// 0: a user can be signed in. 1: not at the moment. Everything else is an error.
using VdkCheckCredentialProviderState = int();

// With buffers of size 0, returns the size that each of the three needs, or an error below 1. Otherwise
// returns 0 on success.
using VdkRetrieveUserCredentials = int(const wchar_t* key, VdkBuffer* domain, VdkBuffer* user,
                                       VdkBuffer* password);

// Returns 0 on success, -2 when the library does not trust its caller, and other numbers for other errors.
using VdkLogonUser = int(const wchar_t* domain, const wchar_t* user, const wchar_t* password);
