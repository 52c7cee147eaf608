#include "platform/system/OwnFolder.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <string>
#include <thread>
#include <vector>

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

class OpenFolder {
public:
    OpenFolder(int around, const char* name)
        : _entries(fdopendir(openat(around, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC))) {}
    ~OpenFolder() {
        if (_entries) closedir(_entries);
    }
    OpenFolder(const OpenFolder&) = delete;
    OpenFolder& operator=(const OpenFolder&) = delete;

    int id() const { return _entries ? dirfd(_entries) : -1; }
    std::vector<std::string> names() const {
        std::vector<std::string> names;
        if (_entries) rewinddir(_entries);
        while (const auto* const entry = _entries ? readdir(_entries) : nullptr) {
            const std::string name = entry->d_name;
            if (name != "." && name != "..") names.push_back(name);
        }
        return names;
    }

private:
    DIR* const _entries;
};

} // namespace

// Folders may lie deeper than any path leads, and take more memory than there is on the way down. So what is
// in one comes up before it goes.
bool removeFolder(const std::filesystem::path& path, std::chrono::milliseconds longest) {
    const OpenFolder folder(AT_FDCWD, path.c_str());
    const auto removes = [&](const std::string& name) {
        if (unlinkat(folder.id(), name.c_str(), 0) == 0) return true;
        const OpenFolder inner(folder.id(), name.c_str());
        for (const auto& risen : inner.names())
            renameat(inner.id(), risen.c_str(), folder.id(), common::util::generateUuid().c_str());
        return unlinkat(folder.id(), name.c_str(), AT_REMOVEDIR) == 0;
    };
    const auto end = std::chrono::steady_clock::now() + longest;
    const auto isOver = [&] { return std::chrono::steady_clock::now() >= end; };
    while (rmdir(path.c_str()) != 0 && errno != ENOENT) {
        bool goesOn = false;
        for (const auto& name : folder.names()) {
            if (isOver()) return false;
            goesOn |= removes(name);
        }
        if (isOver()) return false;
        // Programs that have just ended may still hold some of it.
        if (!goesOn) std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return true;
}

std::error_code makeOwnFolder(const std::filesystem::path& path) {
    if (isOurs(path, others)) return {};
    // One at a time, or the second would put away what the first has just made.
    const LockFile turn("own-folder" + std::to_string(hash_value(path)));
    turn.lock();
    std::error_code error;
    if (isOurs(path, othersWrite)) {
        std::filesystem::permissions(path, std::filesystem::perms::owner_all, error);
        return error;
    }
    // Whoever has made the one that is there would make another as soon as it is gone. So a new one takes its
    // place in one step.
    const auto fresh = path.string() + ".others-" + common::util::generateUuid();
    error = makePrivateFolder(fresh);
    for (int attempts = 100; !error && std::rename(fresh.c_str(), path.c_str()) != 0; --attempts) {
        if (renameat2(AT_FDCWD, fresh.c_str(), AT_FDCWD, path.c_str(), RENAME_EXCHANGE) == 0) break;
        // Theirs went between the two, or the whole place has gone.
        if (errno == ENOENT && attempts > 0) continue;
        error.assign(errno, std::generic_category());
        rmdir(fresh.c_str());
    }
    return error;
}

} // namespace platform
