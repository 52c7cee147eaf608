#pragma once

#include <filesystem>

// The client's programs, as this package carries them behind its own end.
namespace package {

// Puts them into a folder. Throws when one is damaged or the disk takes no more.
void unpackPrograms(const std::filesystem::path& folder);

} // namespace package
