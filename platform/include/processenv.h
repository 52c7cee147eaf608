#pragma once

// The command line of a process.
// Real.

#include "windef.h"

// The arguments of this process as one text. CommandLineToArgvW splits it into the same arguments again.
LPCWSTR GetCommandLineW();
