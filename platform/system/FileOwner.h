#pragma once

#include <cstdint>
#include <filesystem>
#include <limits>
#include <optional>
#include <string>
#include <system_error>

#include "windef.h"

struct stat;

// Whose a file is, in a folder where others may write too.
namespace platform {

// Whether the file or link itself belongs to somebody who is neither this user nor one who could replace it
// anyhow: the system, or the owner of the folder around it.
bool isOthers(const std::filesystem::path& path);
// Whether what lies there may be another user's work: it belongs to one, or is no plain file or folder. The
// answer is as old as the call: what is to be used is opened first, and asked of then.
bool isForeign(const std::filesystem::path& path);
bool isForeign(const struct stat& found, const std::filesystem::path& path);
// The same of a file that was opened under this path, wherever that leads by now.
bool isForeign(HANDLE file, const std::filesystem::path& path);

// Clears a name that somebody else has taken, a folder's too. In a folder of our own that is always possible:
// what can't be emptied gets another name. False when it stays.
bool makeWay(const std::filesystem::path& path, std::error_code& error);

// Opens a file for reading, as the C library does, if it is not foreign; else -1.
int openOwnFile(const std::filesystem::path& path);
// What stands in it, or only so many bytes at its end.
std::optional<std::string> readOwnFile(const std::filesystem::path& path,
                                       std::uint64_t most = std::numeric_limits<std::uint64_t>::max());

} // namespace platform
