#include "platform/security/OwnSignature.h"

#include <utility>

#include "platform/system/ProcessTable.h"

namespace platform {

std::optional<FileSignature> findSignature(const std::filesystem::path& path) {
    // A running program can't be deleted on this machine. If its file is missing, an update is just replacing
    // it.
    std::error_code unknown;
    const bool isRemoved = path == ownExecutable() && !std::filesystem::exists(path, unknown);
    return FileSignature::find(isRemoved ? "/proc/self/exe" : path);
}

std::optional<SignedContent> openOwnContent(const std::filesystem::path& path) {
    auto own = findSignature(ownExecutable()), found = findSignature(path);
    if (!own || !found || !found->hasSignerOf(*own)) return std::nullopt;
    const auto size = found->programSize();
    return SignedContent{std::move(*found).takeFile(), size};
}

} // namespace platform
