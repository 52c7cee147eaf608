#pragma once

namespace rc {

// Whether the window in front belongs to somebody with more rights, whose windows take no input from this
// process.
bool isForegroundOutOfReach();

} // namespace rc
