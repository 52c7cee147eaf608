#include "platform/system/OwnFolder.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/state/LockFile.h"
#include "platform/state/PrivateFolder.h"
#include "text/Random.h"

namespace platform {
namespace {

constexpr mode_t others = S_IRWXG | S_IRWXO, othersWrite = S_IWGRP | S_IWOTH;

// Who owns the folder around it could replace it anyhow.
bool isOurs(const std::filesystem::path& path, mode_t forbidden) {
    struct stat found {
    }, around{};
    return lstat(path.c_str(), &found) == 0 && S_ISDIR(found.st_mode) && (found.st_mode & forbidden) == 0 &&
           (found.st_uid == geteuid() ||
            (stat((path / "..").c_str(), &around) == 0 && found.st_uid == around.st_uid));
}

} // namespace

std::error_code makeOwnFolder(const std::filesystem::path& path) {
    if (isOurs(path, others)) return {};
    // One at a time, or the second would put away what the first has just made.
    const LockFile turn("own-folder");
    turn.lock();
    std::error_code error;
    if (isOurs(path, othersWrite)) {
        std::filesystem::permissions(path, std::filesystem::perms::owner_all, error);
        return error;
    }
    std::filesystem::rename(path, path.string() + ".others-" + common::util::generateUuid(), error);
    return error && error != std::errc::no_such_file_or_directory ? error : makePrivateFolder(path);
}

} // namespace platform
