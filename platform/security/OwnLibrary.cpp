#include "platform/security/OwnLibrary.h"

#include <fcntl.h>
#include <openssl/crypto.h>
#include <sys/mman.h>
#include <sys/sendfile.h>
#include <unistd.h>

#include <cstdlib>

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
bool copyTo(int copy, const TrustedFile& library) {
    constexpr std::size_t most = 1 << 30;
    const int file = open(library.path().c_str(), O_RDONLY | O_CLOEXEC);
    ssize_t copied = 0;
    while ((copied = sendfile(copy, file, nullptr, most)) > 0) {
    }
    if (file >= 0) close(file);
    return copied == 0 && fcntl(copy, F_ADD_SEALS, F_SEAL_WRITE | F_SEAL_GROW | F_SEAL_SHRINK) == 0;
}

} // namespace

TrustedFile openLibrary(const std::filesystem::path& path) {
    if (!hasMoreRights()) return TrustedFile(path);
    // These options must be set by the first call in a process. They stop OpenSSL from loading libraries that
    // a settings file names, and from its clean-up while Qt's threads still run.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT | OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    const int copy = memfd_create(path.filename().c_str(), MFD_CLOEXEC | MFD_ALLOW_SEALING);
    if (copyTo(copy, TrustedFile(path)) && isOwn(copy)) return TrustedFile(copy);
    if (copy >= 0) close(copy);
    return TrustedFile(-1);
}

} // namespace platform
