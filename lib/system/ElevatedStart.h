#pragma once

#include <filesystem>
#include <string>

#include "common/ScopedHandle.h"

namespace common::util {

// Starts a program with an administrator's rights, for which the system may ask the user. False when it did
// not start: GetLastError() tells why, and ERROR_CANCELLED that the user declined.
bool startElevated(const std::filesystem::path& program, const std::wstring& arguments, ScopedHandle& process,
                   const std::wstring& directory = {});

} // namespace common::util
