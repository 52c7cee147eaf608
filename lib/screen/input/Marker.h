#pragma once

#include "windef.h"

// What the system is told with everything that is injected, so that whoever watches the customer's own input
// can leave it out.
constexpr ULONG_PTR injectionMarker = 0x51444D49;
