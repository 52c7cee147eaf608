#pragma once

#include <filesystem>

namespace platform {

// Where the computer has its own programs: cmd.exe, msiexec.exe, services.exe. An installation finds them
// from wherever it stands.
std::filesystem::path systemPrograms();

} // namespace platform
