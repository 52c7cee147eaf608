#include "support/Built.h"

#include <filesystem>

std::string built(const std::string& place) {
    static const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    return folder / place;
}
