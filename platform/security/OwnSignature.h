#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <optional>

#include "platform/security/FileSignature.h"

namespace platform {

// The signature of a file. For the running program, the file that was started counts, even if it was replaced
// since.
std::optional<FileSignature> findSignature(const std::filesystem::path& path);

// The first bytes of a file, if the signer of the running program has signed them. Otherwise nothing.
struct SignedContent {
    std::ifstream file;
    std::uint64_t size;
};
std::optional<SignedContent> openOwnContent(const std::filesystem::path& path);

} // namespace platform
