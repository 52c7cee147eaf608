#pragma once

#include "windef.h"

namespace platform {

// The error code that Windows would use.
DWORD errorFromErrno(int error);

// Sets the last error from errno and returns false, so that a function can end with this call.
bool failFromErrno();

// Returns true for ERROR_SUCCESS. Any other value becomes the last error.
bool succeeded(DWORD error);

} // namespace platform
