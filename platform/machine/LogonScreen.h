#pragma once

#include <string_view>

#include "windef.h"

// Simulated: the lock and the logon screen, as far as programs may use them.
namespace platform {

// Whether there is one at the computer's own screen, with the client's credential provider loaded. The
// setting "credential-provider" can have it come late, or never.
bool isCredentialProviderLoaded();

// What a person does there: unlocks the screen, which only its own user can, or signs in. Returns an error
// code.
DWORD enterCredentials(std::wstring_view domain, std::wstring_view user, std::wstring_view password);

} // namespace platform
