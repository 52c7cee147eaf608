#pragma once

#include <string>

namespace common::util {

// The identifier that the maker gave the computer; empty when it can't be read.
std::wstring getSystemUUID();

// Settles the process's COM security, which can be done once; what was settled before is as good.
bool initializeSecurity();

} // namespace common::util
