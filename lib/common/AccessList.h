#pragma once

#include "windows.h"

namespace common {

// Gives an account or a group of Windows this access.
inline bool allow(ACL& list, WELL_KNOWN_SID_TYPE who, DWORD access) {
    SID sid{};
    DWORD size = sizeof(sid);
    return CreateWellKnownSid(who, nullptr, &sid, &size) &&
           AddAccessAllowedAce(&list, ACL_REVISION, access, &sid);
}

} // namespace common
