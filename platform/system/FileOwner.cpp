#include "platform/system/FileOwner.h"

#include <sys/stat.h>
#include <unistd.h>

namespace platform {

bool isForeign(const std::filesystem::path& path) {
    struct stat found {
    }, around{};
    if (lstat(path.c_str(), &found) != 0) return false;
    // Another name may lead to a file of ours that lies elsewhere. One that is being deleted has none left.
    const bool isPlain = S_ISDIR(found.st_mode) || (S_ISREG(found.st_mode) && found.st_nlink <= 1);
    if (!isPlain) return true;
    const auto folder = path.has_parent_path() ? path.parent_path() : std::filesystem::path(".");
    return found.st_uid != geteuid() && found.st_uid != 0 &&
           (stat(folder.c_str(), &around) != 0 || found.st_uid != around.st_uid);
}

} // namespace platform
