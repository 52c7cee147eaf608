#pragma once

#include <string>

#include "windef.h"

// For a local socket of the test's own, at whose other end any program may be.
inline std::string anybody(DWORD) {
    return {};
}
