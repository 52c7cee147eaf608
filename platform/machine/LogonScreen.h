#pragma once

#include <string_view>

#include "windef.h"

// Simulated: the lock screen and the logon screen, as far as programs can use them.
namespace platform {

// Whether the logon screen is visible and has loaded the client's credential provider. With the setting
// "credential-provider" this can happen late or never.
bool isCredentialProviderLoaded();

// Unlocks the screen, which only its own user can do, or signs a user in. Returns an error code.
DWORD enterCredentials(std::wstring_view domain, std::wstring_view user, std::wstring_view password);

} // namespace platform
