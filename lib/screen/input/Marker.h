#pragma once

#include "windef.h"

// Marks all injected input, so that it is not taken for the customer's own.
constexpr ULONG_PTR injectionMarker = 0x51444D49;
