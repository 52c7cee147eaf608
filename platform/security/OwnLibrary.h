#pragma once

#include <filesystem>

#include "platform/system/FileOwner.h"

namespace platform {

// A library for this process, to be kept as long as it is loaded. Whose folder it lies in may have fewer
// rights than a process with an administrator's. That one gets only what the signer of its program has
// signed, and from its own memory: nobody can change any more what was looked at.
TrustedFile openLibrary(const std::filesystem::path& path);

} // namespace platform
