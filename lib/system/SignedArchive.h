#pragma once

#include <filesystem>
#include <optional>

#include "common/ZipArchive.h"

namespace common::util {

// The archive that stands at the end of what the signer of the running program has signed in a file: behind a
// program, or alone. It is read from the very file that was checked. Nothing when that signer has not signed
// the file; throws as an archive does when there is none.
std::optional<ZipArchive> openSignedArchive(const std::filesystem::path& path);

} // namespace common::util
