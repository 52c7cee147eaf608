#pragma once

#include <string_view>

#include "platform/system/Identity.h"

// Simulated, with the machine's accounts.
namespace platform {

// Checks a name and a password, for this process's session. ERROR_LOGON_FAILURE does not tell whether the
// name or the password is wrong.
DWORD logOn(std::wstring_view domain, std::wstring_view user, std::wstring_view password, bool fromNetwork,
            Identity& identity);

} // namespace platform
