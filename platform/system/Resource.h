#pragma once

#include "windef.h"

namespace platform {

// Data that is linked into a program, as the symbol resource_TYPE_NUMBER.
struct Resource {
    DWORD size;
    const BYTE* data;
};

} // namespace platform
