#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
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

// None of the client's own files comes near. More of one would only take a service's memory.
constexpr int mostOwnBytes = 10'000'000;

// Everything in such a file. Empty for what is longer, or can't be read, such as a folder.
std::string readOwnFile(const std::filesystem::path& path, std::uintmax_t mostBytes = mostOwnBytes);

} // namespace common
