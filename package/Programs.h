#pragma once

#include <filesystem>

// The client's programs, as this package carries them behind its own end.
namespace package {

// Puts them into a folder. Throws when one is damaged or the disk takes no more.
void unpackPrograms(const std::filesystem::path& folder);

// Puts the files of one folder in the place of those in another. Both lie on the same disk. Programs may run
// meanwhile: they go on as what they are. Those that give way can come back by common::util::undoUpdate, also
// when this has thrown in between.
void replacePrograms(const std::filesystem::path& newOnes, const std::filesystem::path& folder);

} // namespace package
