#include "system/ObjectOwner.h"

#include "windows.h"

namespace common {

bool isForeignObject(HANDLE object) {
    SECURITY_DESCRIPTOR descriptor{};
    DWORD needed = 0;
    PSID owner = nullptr;
    BOOL isDefault = FALSE;
    if (!GetKernelObjectSecurity(object, OWNER_SECURITY_INFORMATION, &descriptor, sizeof(descriptor),
                                 &needed) ||
        !GetSecurityDescriptorOwner(&descriptor, &owner, &isDefault)) {
        return true;
    }
    BOOL isOurs = FALSE;
    return !IsWellKnownSid(owner, WinLocalSystemSid) && !IsWellKnownSid(owner, WinBuiltinAdministratorsSid) &&
           !(CheckTokenMembership(nullptr, owner, &isOurs) && isOurs);
}

} // namespace common
