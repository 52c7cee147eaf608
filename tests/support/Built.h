#pragma once

#include <string>

// What the build has made, by its place in the build's folder: built("tools/machine"). It is found from where
// this program lies, so that no checkout has a path of its own in what it compiles.
std::string built(const std::string& place);
