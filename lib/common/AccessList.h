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

// To whoever makes it, the system and administrators. All others who could open it could also hold it up.
inline void reserve(ACL& list, DWORD access) {
    for (const auto who : {WinCreatorOwnerRightsSid, WinLocalSystemSid, WinBuiltinAdministratorsSid})
        allow(list, who, access);
}

} // namespace common
