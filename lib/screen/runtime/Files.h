#pragma once

#include <filesystem>

#include "screen/runtime/Results.h"

// Also true for a folder. False for an empty path.
bool QDMFileExists(const std::filesystem::path& path);
// Removes the read-only mark, so that the owner can write the file.
bool QDMClearReadOnly(const std::filesystem::path& path);
// Copies the whole file or nothing. Returns QDMAlreadyExists when the target exists and may not be replaced.
DWORD QDMCopyFile(const std::filesystem::path& source, const std::filesystem::path& target, bool replaces);
// Programs that have the file open can still use it.
DWORD QDMDeleteFile(const std::filesystem::path& path);
