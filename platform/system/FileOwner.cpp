#include "platform/system/FileOwner.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>

namespace platform {
namespace {

// All zero when nobody can tell.
struct stat ownProgram() {
    struct stat program {};
    stat("/proc/self/exe", &program);
    return program;
}

bool isTrusted(uid_t owner) {
    return owner == geteuid() || owner == 0 || owner == ownProgram().st_uid;
}

// There are disks on which everybody may write every file, and the program, too.
bool isOpenToMore(mode_t rights) {
    return (rights & ~ownProgram().st_mode & S_IWOTH) != 0;
}

// Only looked at before it is trusted: somebody else's pipe would keep its reader waiting.
int openTrusted(const std::filesystem::path& path) {
    const int file = open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    struct stat found {};
    if (fstat(file, &found) == 0 && S_ISREG(found.st_mode) && isTrusted(found.st_uid) &&
        !isOpenToMore(found.st_mode))
        return file;
    if (file >= 0) close(file);
    return -1;
}

} // namespace

TrustedFile::TrustedFile(const std::filesystem::path& path) : _file(openTrusted(path)) {}

TrustedFile::~TrustedFile() {
    if (_file >= 0) close(_file);
}

// By the process's number, so that a debugger finds a library there, too.
std::filesystem::path TrustedFile::path() const {
    return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(_file);
}

bool TrustedFile::linkTo(const std::filesystem::path& name) const {
    return linkat(AT_FDCWD, path().c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

void TrustedFile::closeToOthers() const {
    chmod(path().c_str(), S_IRUSR | S_IWUSR);
}

bool isSharedFolder(const std::filesystem::path& folder) {
    struct stat found {};
    return stat(folder.c_str(), &found) != 0 || (found.st_mode & (S_IWGRP | S_IWOTH)) != 0 ||
           !isTrusted(found.st_uid);
}

} // namespace platform
