#pragma once

// The name of the user within the domain, and the groups of users.
// Simulated: the groups are administrators and users. `machine get` shows the domain.

#include "windef.h"

enum EXTENDED_NAME_FORMAT { NameSamCompatible = 2, NameDnsDomain = 12 };
// The name of the calling user: "PC\anna", or "example.org\anna", which fails outside of a domain. `length`
// has the size of the buffer, then the length of the name.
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

// The server must be null, which means this computer. Release the results with NetApiBufferFree.
NET_API_STATUS NetUserGetLocalGroups(LPCWSTR server, LPCWSTR user, DWORD level, DWORD flags, BYTE** groups,
                                     DWORD longest, DWORD* count, DWORD* total);
NET_API_STATUS NetUserGetGroups(LPCWSTR server, LPCWSTR user, DWORD level, BYTE** groups, DWORD longest,
                                DWORD* count, DWORD* total);
NET_API_STATUS NetApiBufferFree(void* buffer);
