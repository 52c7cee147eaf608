#pragma once

#include <filesystem>

// The folder of this program, with all files that it needs.
inline const std::filesystem::path& programFolder() {
    static const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    return folder;
}
