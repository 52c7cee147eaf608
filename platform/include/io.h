#pragma once

// Real.

#include <cstdint>

// A descriptor of the C runtime in place of the handle, which is closed. -1 when it is none of a file.
int _open_osfhandle(std::intptr_t handle, int flags);
