#pragma once

#include "windef.h"

namespace platform {

// The error code that a caller on Windows would see.
DWORD errorFromErrno(int error);

// Sets the last error from errno and returns false, so that a call can end with it.
bool failFromErrno();

// True for ERROR_SUCCESS; anything else becomes the last error.
bool succeeded(DWORD error);

} // namespace platform
