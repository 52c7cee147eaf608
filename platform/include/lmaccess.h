#pragma once

// A user's name in the computer's domain, and the groups of users.
// Simulated: administrators and users; the domain is the machine's, see `machine get`.

#include "windef.h"

enum EXTENDED_NAME_FORMAT { NameSamCompatible = 2, NameDnsDomain = 12 };
// Of the calling user: "PC\anna" or "example.org\anna", which fails outside a domain. `length` is the buffer's,
// then the name's.
BOOL GetUserNameExW(EXTENDED_NAME_FORMAT format, LPWSTR name, DWORD* length);

struct LOCALGROUP_USERS_INFO_0 {
    LPWSTR lgrui0_name;
};
struct GROUP_USERS_INFO_0 {
    LPWSTR grui0_name;
};
using NET_API_STATUS = DWORD;
constexpr NET_API_STATUS NERR_Success = 0;
constexpr NET_API_STATUS NERR_UserNotFound = 2221;
constexpr DWORD LG_INCLUDE_INDIRECT = 1;
constexpr DWORD MAX_PREFERRED_LENGTH = 0xFFFFFFFF;

// The server must be null, this computer. What they hand out is released with NetApiBufferFree.
NET_API_STATUS NetUserGetLocalGroups(LPCWSTR server, LPCWSTR user, DWORD level, DWORD flags, BYTE** groups,
                                     DWORD longest, DWORD* count, DWORD* total);
NET_API_STATUS NetUserGetGroups(LPCWSTR server, LPCWSTR user, DWORD level, BYTE** groups, DWORD longest,
                                DWORD* count, DWORD* total);
NET_API_STATUS NetApiBufferFree(void* buffer);
