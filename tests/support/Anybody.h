#pragma once

#include <string>

#include "windef.h"

// Lets a local socket accept every program.
inline std::string anybody(DWORD) {
    return {};
}
