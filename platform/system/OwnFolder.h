#pragma once

#include <filesystem>
#include <system_error>

namespace platform {

// Sees to it that there is a folder of that name which nobody but this machine's accounts gets into, or has
// ever written to. Whoever reads or writes there needs no look at whose a file is, or where a link leads. One
// that others could write to, or have made, gets another name with all that it holds.
std::error_code makeOwnFolder(const std::filesystem::path& path);

} // namespace platform
