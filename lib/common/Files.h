#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// How the client reads and writes the files that it keeps.
namespace common {

// Writes the content beside the file's place and renames it: the file has all of it, or is as it was. On a
// full disk, the client's logs make way. Other users can't read a new file.
bool replaceFile(const std::filesystem::path& path, std::string_view content);

// Renames a file on the same disk to this path. The file that was there gets the name `former`, if one is
// given: a program that runs can be renamed, and not deleted.
bool takePlace(const std::filesystem::path& path, const std::filesystem::path& fresh,
               const std::filesystem::path& former = {});

// Adds the text at the end of the file. A link that stands there is removed: a user could lead a service by
// it to a file that the user may not change.
bool appendToFile(const std::filesystem::path& path, std::string_view text);

// The client's own files are shorter.
inline constexpr int mostOwnBytes = 10'000'000;

// The whole content. Empty for a link, a folder and a longer file.
std::string readFile(const std::filesystem::path& path);

} // namespace common
