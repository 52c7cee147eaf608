#pragma once

#include <string>

#include "windef.h"

namespace common {

// The text of a system error for the log: "Access is denied. (5)", or only its number.
std::string describeSystemError(DWORD error);

} // namespace common
