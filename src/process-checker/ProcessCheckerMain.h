#pragma once

#include "windows.h"

namespace solvane::processchecker {

// Runs the process checker, and returns its exit code. A second one for the same session or company ends at
// once with ERROR_ALREADY_EXISTS.
int processCheckerMain(HINSTANCE instance, HINSTANCE previous, LPSTR commandLine, int show);

} // namespace solvane::processchecker
