#include "platform/system/FileOwner.h"

#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

bool isTrusted(uid_t owner) {
    struct stat program {};
    return owner == geteuid() || owner == 0 ||
           (stat("/proc/self/exe", &program) == 0 && program.st_uid == owner);
}

} // namespace

// A link counts for who has made it.
bool isOwnFile(const std::filesystem::path& path) {
    struct stat file {};
    return lstat(path.c_str(), &file) == 0 && isTrusted(file.st_uid);
}

void closeToOthers(const std::filesystem::path& path) {
    chmod(path.c_str(), S_IRUSR | S_IWUSR);
}

bool isSharedFolder(const std::filesystem::path& folder) {
    struct stat found {};
    return stat(folder.c_str(), &found) != 0 || (found.st_mode & (S_IWGRP | S_IWOTH)) != 0 ||
           !isTrusted(found.st_uid);
}

} // namespace platform
