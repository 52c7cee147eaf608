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
// Users write to "appdata", too. A link that one puts in the place of a file would lead a service to write
// where only the service may, so it makes way.
HANDLE openOwnFile(const std::filesystem::path& path, DWORD access);

// At the end of such a file. False when not all of it could be written.
bool appendToOwnFile(const std::filesystem::path& path, std::string_view text);

// None of the client's own files comes near.
constexpr int mostOwnBytes = 10'000'000;

// Everything in such a file. Empty for what is longer, or can't be read, such as a folder.
std::string readOwnFile(const std::filesystem::path& path, std::uintmax_t mostBytes = mostOwnBytes);

} // namespace common
