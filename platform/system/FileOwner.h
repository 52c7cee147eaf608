#pragma once

#include <filesystem>

namespace platform {

// Whether what lies there may be another user's work: no plain file or folder, or not made by this user or by
// one who could replace it anyhow, the system's or the owner of the folder around it.
bool isForeign(const std::filesystem::path& path);

} // namespace platform
