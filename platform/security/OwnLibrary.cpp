#include "platform/security/OwnLibrary.h"

#include <fcntl.h>
#include <openssl/crypto.h>
#include <sys/mman.h>
#include <sys/sendfile.h>
#include <unistd.h>

#include <cstdlib>
#include <map>
#include <mutex>
#include <string>

#include "platform/security/FileSignature.h"
#include "platform/system/Identity.h"

namespace platform {
namespace {

bool hasMoreRights() {
    const char* const identity = std::getenv(identityVariable.data());
    return identity && isElevated(identity);
}

bool isOwn(int file) {
    auto own = FileSignature::find("/proc/self/exe"),
         found = FileSignature::find("/proc/self/fd/" + std::to_string(file));
    return own && found && found->hasSignerOf(*own);
}

// Returns false when the library can't be read, or when there is not enough memory.
bool copyTo(int copy, const std::filesystem::path& library) {
    constexpr std::size_t most = 1 << 30;
    const int file = open(library.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    ssize_t copied = 0;
    while ((copied = sendfile(copy, file, nullptr, most)) > 0) {
    }
    if (file >= 0) close(file);
    return copied == 0 && fcntl(copy, F_ADD_SEALS, F_SEAL_WRITE | F_SEAL_GROW | F_SEAL_SHRINK) == 0;
}

} // namespace

std::filesystem::path ownLibrary(const std::filesystem::path& path) {
    if (!hasMoreRights()) return path;
    // The copies stay until the process ends. The second call for a library gets the same one.
    static std::mutex mutex;
    static std::map<std::filesystem::path, std::filesystem::path> copies;
    const std::lock_guard lock(mutex);
    auto& known = copies[path];
    if (!known.empty()) return known;
    // These options must be set by the first call in a process. They stop OpenSSL from loading libraries that
    // a settings file names, and from its clean-up while Qt's threads still run.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT | OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    const int copy = memfd_create(path.filename().c_str(), MFD_CLOEXEC | MFD_ALLOW_SEALING);
    // By the process's number, so that a debugger finds the library, too.
    if (copyTo(copy, path) && isOwn(copy))
        known = "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(copy);
    else if (copy >= 0)
        close(copy);
    return known;
}

} // namespace platform
