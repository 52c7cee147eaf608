#pragma once

namespace rc {

// Whether the active window belongs to a program with more rights. Such a window ignores input from this
// process.
bool isForegroundOutOfReach();

} // namespace rc
