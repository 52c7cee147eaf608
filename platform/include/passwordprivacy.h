#pragma once

// PasswordPrivacyDll.dll: a vault of sign-ins, and a provider at the logon screen that uses them. To be
// loaded when it is needed; these are the types of what it exports.

// Room for a text, counted with its terminator.
struct VdkBuffer {
    wchar_t* text;
    int capacity;
};

// 0: somebody can be signed in. 1: not at the moment. Anything else is an error.
using VdkCheckCredentialProviderState = int();

// Without any room, the capacity that each of the three needs, or an error below 1. With it, 0 on success.
using VdkRetrieveUserCredentials = int(const wchar_t* key, VdkBuffer* domain, VdkBuffer* user,
                                       VdkBuffer* password);

// 0 on success, -2 when the library does not trust its caller, anything else for other errors.
using VdkLogonUser = int(const wchar_t* domain, const wchar_t* user, const wchar_t* password);
