#include "platform/state/LockFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/state/MachineFolder.h"
#include "text/Url.h"

namespace platform {
namespace {

int openLockFile(std::string_view name) {
    const auto folder = machineFolder() / "locks";
    std::error_code ignored;
    std::filesystem::create_directory(folder, ignored);
    return ::open((folder / (common::util::urlEncode(name) + ".lock")).c_str(), O_RDWR | O_CREAT | O_CLOEXEC,
                  0600);
}

bool apply(int file, int operation) {
    int result;
    do {
        result = flock(file, operation);
    } while (result != 0 && errno == EINTR);
    return result == 0;
}

} // namespace

LockFile::LockFile(std::string_view name) : _file(openLockFile(name)) {}

LockFile::~LockFile() {
    if (_file >= 0) ::close(_file);
}

bool LockFile::lock() const {
    return apply(_file, LOCK_EX);
}
bool LockFile::tryLock() const {
    return apply(_file, LOCK_EX | LOCK_NB);
}

} // namespace platform
