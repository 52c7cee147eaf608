#include "system/SignedArchive.h"

#include <utility>

#include "platform/security/OwnSignature.h"

namespace common::util {

std::optional<ZipArchive> openSignedArchive(const std::filesystem::path& path) {
    auto content = platform::openOwnContent(path);
    if (!content) return std::nullopt;
    return std::optional<ZipArchive>(std::in_place, std::move(content->file), content->size, path);
}

} // namespace common::util
