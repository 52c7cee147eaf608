#pragma once

#include <string>

#include "windef.h"

namespace common {

// For the log: "Access is denied. (5)", or only the number when the system has no words for it.
std::string describeSystemError(DWORD error);

} // namespace common
