#pragma once

// Security identifiers, access tokens and impersonation.
// Simulated: tokens refer to accounts and sessions of the simulated machine. A process has its token in its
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
    // The users signed in at a screen, and their programs.
    WinInteractiveSid = 11,
    WinAuthenticatedUserSid = 17,
    WinLocalSystemSid = 22,
    WinBuiltinAdministratorsSid = 26,
    // Stands for the owner of the object in its own access list.
    WinCreatorOwnerRightsSid = 71,
};

BOOL EqualSid(PSID one, PSID other);
BOOL CreateWellKnownSid(WELL_KNOWN_SID_TYPE type, PSID domain, PSID sid, DWORD* size);
BOOL LookupAccountNameW(LPCWSTR system, LPCWSTR account, PSID sid, DWORD* sidSize, LPWSTR domain,
                        DWORD* domainLength, SID_NAME_USE* use);

// An entry in the access list of a named object or a Windows service. An object without a list is open to its
// owner and the system.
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
};
struct SECURITY_ATTRIBUTES {
    DWORD nLength;
    SECURITY_DESCRIPTOR* lpSecurityDescriptor;
    BOOL bInheritHandle;
};

// The right to read the access list of an object.
constexpr DWORD READ_CONTROL = 0x00020000;
// The right to change the access list.
constexpr DWORD WRITE_DAC = 0x00040000;
constexpr DWORD DACL_SECURITY_INFORMATION = 4;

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
// The result types of the values: TOKEN_USER with its SID behind it, TOKEN_PRIVILEGES, DWORD,
// TOKEN_LINKED_TOKEN, TOKEN_ELEVATION.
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
// Only the system account can move a token to another session.
BOOL SetTokenInformation(HANDLE token, TOKEN_INFORMATION_CLASS what, void* value, DWORD size);
// Without a token, it checks the caller.
BOOL CheckTokenMembership(HANDLE token, PSID group, BOOL* isMember);

// This thread acts as the token's user until RevertToSelf.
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
// Succeeds and sets ERROR_NOT_ALL_ASSIGNED when the account does not have the privilege.
BOOL AdjustTokenPrivileges(HANDLE token, BOOL disableAll, TOKEN_PRIVILEGES* privileges, DWORD size,
                           TOKEN_PRIVILEGES* previous, DWORD* previousSize);
