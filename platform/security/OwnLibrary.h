#pragma once

#include <filesystem>

namespace platform {

// The path by which this process loads one of the client's libraries. A process with an administrator's
// rights may run from a user's folder. It only gets a library with the signer of its program, as a copy in
// its own memory that the user can't change. Empty when there is none.
std::filesystem::path ownLibrary(const std::filesystem::path& path);

} // namespace platform
