#pragma once

#include <filesystem>

namespace platform {

// The folder with the system's programs: cmd.exe, msiexec.exe, services.exe. It does not depend on the folder
// of the client.
std::filesystem::path systemPrograms();

} // namespace platform
