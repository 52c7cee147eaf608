#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "windef.h"

// Files in a folder where every account may write, such as the application-data folder. Anybody can have put
// a link under a name there, to a file that only we may touch. So no link is followed: it is removed, or the
// call fails where that is not allowed.
namespace common {

// The file is made when it is missing, for everybody to read.
bool appendToSharedFile(const std::filesystem::path& path, std::string_view text);

// For reading and writing what concerns the client alone; the file is made when it is missing. Nobody else
// can read it, and what others have put in its place is removed. INVALID_HANDLE_VALUE when that fails.
HANDLE openPrivateFile(const std::filesystem::path& path);

// Opens a file for reading that is there, as the C library and Qt take it. -1 when it is foreign, or can't be
// read.
int openOwnFile(const std::filesystem::path& path);
std::optional<std::string> readOwnFile(const std::filesystem::path& path);

// The same for a file that somebody has chosen, wherever it is and whosever: only the way there must not be
// another user's. The client may do more than who has asked for it.
int openChosenFile(const std::filesystem::path& path);

// Whether what lies there may be another user's work, or lead to where only we may go. That can change at any
// moment: whoever goes on to read the file opens it by a function of this page.
bool isForeign(const std::filesystem::path& path);
// Whether it belongs to another user, whatever it is.
bool isOthers(const std::filesystem::path& path);

// Removes what another user of the computer has put there; false when it stays.
bool removeForeign(const std::filesystem::path& path);

} // namespace common
