#pragma once

// Security identifiers, access tokens and impersonation.
// Simulated: tokens name accounts and sessions of the simulated machine; a process carries its token in its
// environment.

#include "windef.h"

struct SID_IDENTIFIER_AUTHORITY {
    BYTE Value[6];
};
constexpr SID_IDENTIFIER_AUTHORITY SECURITY_NT_AUTHORITY{{0, 0, 0, 0, 0, 5}};

struct SID {
    BYTE Revision;
    BYTE SubAuthorityCount;
    SID_IDENTIFIER_AUTHORITY IdentifierAuthority;
    DWORD SubAuthority[8];
};
using PSID = SID*;

enum SID_NAME_USE { SidTypeUser = 1, SidTypeGroup = 2, SidTypeWellKnownGroup = 5, SidTypeUnknown = 8 };
enum WELL_KNOWN_SID_TYPE {
    // Who is signed in at a screen, and the programs of theirs.
    WinInteractiveSid = 11,
    WinAuthenticatedUserSid = 17,
    WinLocalSystemSid = 22,
    WinBuiltinAdministratorsSid = 26,
    // In an object's own list: whoever it belongs to.
    WinCreatorOwnerRightsSid = 71,
};

BOOL EqualSid(PSID one, PSID other);
BOOL CreateWellKnownSid(WELL_KNOWN_SID_TYPE type, PSID domain, PSID sid, DWORD* size);
BOOL LookupAccountNameW(LPCWSTR system, LPCWSTR account, PSID sid, DWORD* sidSize, LPWSTR domain,
                        DWORD* domainLength, SID_NAME_USE* use);

// Who may do what to a named object or a service. A named object without one is its owner's and the system's.
struct ACCESS_ALLOWED_ACE {
    DWORD Mask;
    SID Sid;
};
struct ACL {
    DWORD AceCount;
    ACCESS_ALLOWED_ACE Aces[4];
};
struct SECURITY_DESCRIPTOR {
    ACL Dacl;
    // Filled in by the system.
    SID Owner;
};
struct SECURITY_ATTRIBUTES {
    DWORD nLength;
    SECURITY_DESCRIPTOR* lpSecurityDescriptor;
    BOOL bInheritHandle;
};

// The access to an object that shows its owner.
constexpr DWORD READ_CONTROL = 0x00020000;
// And the one that decides who has access.
constexpr DWORD WRITE_DAC = 0x00040000;
constexpr DWORD OWNER_SECURITY_INFORMATION = 1;
constexpr DWORD DACL_SECURITY_INFORMATION = 4;
// Of a named object. What an administrator makes belongs to all of them.
BOOL GetKernelObjectSecurity(HANDLE object, DWORD what, SECURITY_DESCRIPTOR* descriptor, DWORD size,
                             DWORD* needed);
BOOL GetSecurityDescriptorOwner(SECURITY_DESCRIPTOR* descriptor, PSID* owner, BOOL* isDefault);
BOOL IsWellKnownSid(PSID sid, WELL_KNOWN_SID_TYPE type);

constexpr DWORD ACL_REVISION = 2;
BOOL AddAccessAllowedAce(ACL* list, DWORD revision, DWORD mask, PSID sid);

constexpr DWORD TOKEN_QUERY = 0x0008;
constexpr DWORD TOKEN_ADJUST_PRIVILEGES = 0x0020;
constexpr DWORD TOKEN_ALL_ACCESS = 0x000F01FF;
constexpr DWORD MAXIMUM_ALLOWED = 0x02000000;

enum SECURITY_IMPERSONATION_LEVEL {
    SecurityAnonymous,
    SecurityIdentification,
    SecurityImpersonation,
    SecurityDelegation,
};
enum TOKEN_TYPE { TokenPrimary = 1, TokenImpersonation = 2 };
// What each value reads: a TOKEN_USER with its SID behind it, TOKEN_PRIVILEGES, a DWORD, a
// TOKEN_LINKED_TOKEN, a TOKEN_ELEVATION.
enum TOKEN_INFORMATION_CLASS {
    TokenUser = 1,
    TokenPrivileges = 3,
    TokenSessionId = 12,
    TokenLinkedToken = 19,
    TokenElevation = 20,
};

struct SID_AND_ATTRIBUTES {
    PSID Sid;
    DWORD Attributes;
};
struct TOKEN_USER {
    SID_AND_ATTRIBUTES User;
};
struct TOKEN_LINKED_TOKEN {
    HANDLE LinkedToken;
};
struct TOKEN_ELEVATION {
    DWORD TokenIsElevated;
};

BOOL DuplicateTokenEx(HANDLE token, DWORD access, SECURITY_ATTRIBUTES* attributes,
                      SECURITY_IMPERSONATION_LEVEL level, TOKEN_TYPE type, HANDLE* duplicate);
BOOL GetTokenInformation(HANDLE token, TOKEN_INFORMATION_CLASS what, void* value, DWORD size, DWORD* needed);
// Only the system account may move a token to another session.
BOOL SetTokenInformation(HANDLE token, TOKEN_INFORMATION_CLASS what, void* value, DWORD size);
// Without a token it asks about the caller.
BOOL CheckTokenMembership(HANDLE token, PSID group, BOOL* isMember);

// Until RevertToSelf, this thread acts as the token's user.
BOOL ImpersonateLoggedOnUser(HANDLE token);
BOOL RevertToSelf();

struct LUID {
    DWORD LowPart;
    LONG HighPart;
};
struct LUID_AND_ATTRIBUTES {
    LUID Luid;
    DWORD Attributes;
};
struct TOKEN_PRIVILEGES {
    DWORD PrivilegeCount;
    LUID_AND_ATTRIBUTES Privileges[1];
};
constexpr DWORD SE_PRIVILEGE_ENABLED = 0x00000002;

BOOL LookupPrivilegeValueW(LPCWSTR system, LPCWSTR name, LUID* luid);
BOOL LookupPrivilegeNameW(LPCWSTR system, const LUID* luid, LPWSTR name, DWORD* length);
// Succeeds with ERROR_NOT_ALL_ASSIGNED when the account does not hold the privilege.
BOOL AdjustTokenPrivileges(HANDLE token, BOOL disableAll, TOKEN_PRIVILEGES* privileges, DWORD size,
                           TOKEN_PRIVILEGES* previous, DWORD* previousSize);
