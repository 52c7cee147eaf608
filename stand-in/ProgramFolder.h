#pragma once

#include <filesystem>

// Where this program lies; what it needs has its place beside it.
inline const std::filesystem::path& programFolder() {
    static const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    return folder;
}
