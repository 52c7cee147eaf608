#pragma once

// What a process was started with.
// Real.

#include "windef.h"

// The arguments of this process as one text that CommandLineToArgvW splits into exactly these arguments
// again.
LPCWSTR GetCommandLineW();
