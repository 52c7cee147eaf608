#pragma once

#include <string>

// Returns the path of a file in the build's folder: built("tools/machine"). The path is relative to this
// program, so that programs contain no path of a checkout.
std::string built(const std::string& place);
