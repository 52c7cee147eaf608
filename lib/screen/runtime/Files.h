#pragma once

#include <filesystem>

#include "screen/runtime/Results.h"

// Also for what is no file but has that name; not for an empty one.
bool QDMFileExists(const std::filesystem::path& path);
// Lets its owner write to it.
bool QDMClearReadOnly(const std::filesystem::path& path);
// Copies a whole file or nothing. QDMAlreadyExists when there is one that may not be replaced.
DWORD QDMCopyFile(const std::filesystem::path& source, const std::filesystem::path& target, bool replaces);
// Who has it open keeps it.
DWORD QDMDeleteFile(const std::filesystem::path& path);
