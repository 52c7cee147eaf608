#pragma once

#include <filesystem>
#include <string_view>

#include "windows.h"

namespace common {

// Opens a file of the client's own to write to it, by CreateFileW's `access`, and makes it where there is
// none.
//
// "appdata" lets in who sits at the computer, since their windows write there, too. A link in the place of a
// file, or another file's second name, would lead a service to write where only that may. So it makes way.
HANDLE openOwnFile(const std::filesystem::path& path, DWORD access);

// At the end of such a file. False when not all of it could be written.
bool appendToOwnFile(const std::filesystem::path& path, std::string_view text);

} // namespace common
