#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <optional>

#include "platform/security/FileSignature.h"

namespace platform {

// The signature of a file. That of the running program is the one of the file that was started, whatever has
// been put in its place since.
std::optional<FileSignature> findSignature(const std::filesystem::path& path);

// The first bytes of a file, as many as the signer of the running program has signed. Nothing when it is
// another's.
struct SignedContent {
    std::ifstream file;
    std::uint64_t size;
};
std::optional<SignedContent> openOwnContent(const std::filesystem::path& path);

} // namespace platform
