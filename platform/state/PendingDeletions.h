#pragma once

#include <string>

// What a restart deletes, as the registry lists it.
namespace platform {

// Has a file or an empty folder deleted by the next restart.
void deleteAtRestart(const std::wstring& path);

// For use during a restart.
void deletePendingFiles();

} // namespace platform
