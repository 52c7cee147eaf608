#pragma once

#include <filesystem>
#include <string_view>

// Files in a folder where every account may write, such as the application-data folder. Anybody can have put
// a link under a name there, to a file that only we may touch. So no link is followed: it is removed, or the
// call fails where that is not allowed.
namespace common {

// For reading and writing; the file is made when it is missing. A descriptor of the C runtime, or -1.
int openSharedFile(const std::filesystem::path& path);

bool appendToSharedFile(const std::filesystem::path& path, std::string_view text);

} // namespace common
