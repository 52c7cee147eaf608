#pragma once

// Access lists of objects.
// Simulated: for keys of the registry.

#include "securitybaseapi.h"

enum SE_OBJECT_TYPE { SE_REGISTRY_KEY = 4 };

// The object inherits no rights from its folder or key.
constexpr DWORD PROTECTED_DACL_SECURITY_INFORMATION = 0x80000000;

DWORD SetSecurityInfo(HANDLE object, SE_OBJECT_TYPE type, DWORD what, PSID owner, PSID group, ACL* access,
                      ACL* audit);
