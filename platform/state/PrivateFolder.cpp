#include "platform/state/PrivateFolder.h"

#include <sys/stat.h>

#include <cerrno>

namespace platform {

std::error_code makePrivateFolder(const std::filesystem::path& path) {
    if (mkdir(path.c_str(), S_IRWXU) == 0 || errno == EEXIST) return {};
    if (errno != ENOENT || !path.has_parent_path()) return {errno, std::generic_category()};
    std::error_code error;
    std::filesystem::create_directories(path.parent_path(), error);
    if (error || mkdir(path.c_str(), S_IRWXU) == 0 || errno == EEXIST) return error;
    return {errno, std::generic_category()};
}

} // namespace platform
