#pragma once

#include <string>

namespace common::util {

// The identifier that the maker gave the computer; empty when it can't be read.
std::wstring getSystemUUID();

// Whether this is a 32-bit process on a 64-bit system: some companions have a file for each kind of system.
bool isWow64();

// Settles the process's COM security, which can be done once; what was settled before is as good.
bool initializeSecurity();

} // namespace common::util
