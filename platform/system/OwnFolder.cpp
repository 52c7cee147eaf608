#include "platform/system/OwnFolder.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <string>

#include "platform/state/LockFile.h"
#include "platform/state/PrivateFolder.h"
#include "text/Random.h"

namespace platform {
namespace {

constexpr mode_t others = S_IRWXG | S_IRWXO, othersWrite = S_IWGRP | S_IWOTH;

// The owner of the parent folder could replace this one anyway.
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
    // Only one process at a time: the second one would otherwise rename the new folder of the first.
    const LockFile turn("own-folder" + std::to_string(hash_value(path)));
    turn.lock();
    std::error_code error;
    if (isOurs(path, othersWrite)) {
        std::filesystem::permissions(path, std::filesystem::perms::owner_all, error);
        return error;
    }
    // If the folder were deleted, its owner could create it again at once. So a new folder takes its place in
    // one step.
    const auto fresh = path.string() + ".others-" + common::util::generateUuid();
    error = makePrivateFolder(fresh);
    for (int attempts = 100; !error && std::rename(fresh.c_str(), path.c_str()) != 0; --attempts) {
        if (renameat2(AT_FDCWD, fresh.c_str(), AT_FDCWD, path.c_str(), RENAME_EXCHANGE) == 0) break;
        // The other folder has disappeared between the two steps, or the parent folder is gone.
        if (errno == ENOENT && attempts > 0) continue;
        error.assign(errno, std::generic_category());
        rmdir(fresh.c_str());
    }
    return error;
}

} // namespace platform
