#include "platform/system/FileOwner.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>

namespace platform {
namespace {

// Returns zeros when the file can't be read.
struct stat ownProgram() {
    struct stat program {};
    stat("/proc/self/exe", &program);
    return program;
}

bool isTrusted(uid_t owner) {
    return owner == geteuid() || owner == 0 || owner == ownProgram().st_uid;
}

// On some disks all users can write every file, including this program. Such a file is then as safe as the
// program.
bool isOpenToMore(mode_t rights) {
    return (rights & ~ownProgram().st_mode & S_IWOTH) != 0;
}

// Check the file before opening it: opening another user's pipe could block.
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

// The path contains the process id, so that a debugger can open the library, too.
std::filesystem::path TrustedFile::path() const {
    return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(_file);
}

bool isSharedFolder(const std::filesystem::path& folder) {
    struct stat found {};
    return stat(folder.c_str(), &found) != 0 || (found.st_mode & (S_IWGRP | S_IWOTH)) != 0 ||
           !isTrusted(found.st_uid);
}

} // namespace platform
