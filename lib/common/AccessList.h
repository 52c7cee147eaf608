#pragma once

#include "windows.h"

namespace common {

// Gives a group that the system knows access to whatever the list is for.
inline bool allow(ACL& list, WELL_KNOWN_SID_TYPE who, DWORD access) {
    SID sid{};
    DWORD size = sizeof(sid);
    return CreateWellKnownSid(who, nullptr, &sid, &size) &&
           AddAccessAllowedAce(&list, ACL_REVISION, access, &sid);
}

} // namespace common
