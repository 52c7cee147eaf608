#pragma once

#include <string_view>

#include "platform/system/Identity.h"

// Simulated, on the machine's accounts.
namespace platform {

// Whom a name and a password stand for, in this process's session. ERROR_LOGON_FAILURE tells neither which of
// the two is wrong nor whether there is such an account.
DWORD logOn(std::wstring_view domain, std::wstring_view user, std::wstring_view password, bool fromNetwork,
            Identity& identity);

} // namespace platform
