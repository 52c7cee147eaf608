#include "platform/system/FileOwner.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/system/File.h"
#include "text/Random.h"

namespace platform {
namespace {

bool isForeign(int descriptor, const std::filesystem::path& path) {
    struct stat found {};
    return fstat(descriptor, &found) != 0 || platform::isForeign(found, path);
}

bool isOthers(const struct stat& found, const std::filesystem::path& path) {
    const auto folder = path.has_parent_path() ? path.parent_path() : std::filesystem::path(".");
    struct stat around {};
    return found.st_uid != geteuid() && found.st_uid != 0 &&
           (stat(folder.c_str(), &around) != 0 || found.st_uid != around.st_uid);
}

} // namespace

bool isOthers(const std::filesystem::path& path) {
    struct stat found {};
    return lstat(path.c_str(), &found) == 0 && isOthers(found, path);
}

bool isForeign(const struct stat& found, const std::filesystem::path& path) {
    // Another name may lead to a file of ours that lies elsewhere. One that is being deleted has none left.
    const bool isPlain = S_ISDIR(found.st_mode) || (S_ISREG(found.st_mode) && found.st_nlink <= 1);
    return !isPlain || isOthers(found, path);
}

bool isForeign(const std::filesystem::path& path) {
    struct stat found {};
    return lstat(path.c_str(), &found) == 0 && isForeign(found, path);
}

bool isForeign(HANDLE handle, const std::filesystem::path& path) {
    const auto file = objectOf<File>(handle);
    return !file || isForeign(file->descriptor(), path);
}

bool makeWay(const std::filesystem::path& path, std::error_code& error) {
    std::filesystem::remove_all(path, error);
    if (error)
        std::filesystem::rename(path, path.parent_path() / ("foreign-" + common::util::generateUuid()),
                                error);
    return !error;
}

int openOwnFile(const std::filesystem::path& path) {
    // A pipe without a writer would keep us waiting.
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0 || !isForeign(file, path)) return file;
    close(file);
    errno = EACCES;
    return -1;
}

std::optional<std::string> readOwnFile(const std::filesystem::path& path, std::uint64_t most) {
    const int file = openOwnFile(path);
    if (file < 0) return std::nullopt;
    const auto size = lseek(file, 0, SEEK_END);
    const bool isLong = size > 0 && static_cast<std::uint64_t>(size) > most;
    lseek(file, isLong ? size - static_cast<off_t>(most) : 0, SEEK_SET);
    std::string text;
    char piece[16384];
    ssize_t count = 0;
    while ((count = read(file, piece, sizeof(piece))) > 0 || (count < 0 && errno == EINTR)) {
        if (count > 0) text.append(piece, static_cast<std::size_t>(count));
    }
    close(file);
    return count < 0 ? std::nullopt : std::optional(std::move(text));
}

} // namespace platform
