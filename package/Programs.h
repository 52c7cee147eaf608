#pragma once

#include <filesystem>

// The client's programs are an archive at the end of the installer.
namespace package {

// Unpacks them. Throws if one is damaged or the disk is full.
void unpackPrograms(const std::filesystem::path& folder);

} // namespace package
