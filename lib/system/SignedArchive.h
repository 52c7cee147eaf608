#pragma once

#include <filesystem>
#include <optional>

#include "common/ZipArchive.h"

namespace common::util {

// Opens the archive at the end of a signed file, such as an installer. Returns nothing when the file has not
// the signer of the running program. Throws when the file has no archive. Reads the file that was checked,
// also when another file takes its name.
std::optional<ZipArchive> openSignedArchive(const std::filesystem::path& path);

} // namespace common::util
