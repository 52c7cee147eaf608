#pragma once

#include <string>

// The files to delete at the next restart, as the registry lists them.
namespace platform {

// Deletes a file or an empty folder at the next restart.
void deleteAtRestart(const std::wstring& path);

// Only for use during a restart.
void deletePendingFiles();

} // namespace platform
