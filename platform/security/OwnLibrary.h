#pragma once

#include <filesystem>

#include "platform/system/FileOwner.h"

namespace platform {

// Opens a library for this process. Keep the result while the library is loaded. A process with an
// administrator's rights only gets a library from the signer of its program. It is loaded from a copy in
// memory, since users with fewer rights may be able to change the file after the check.
TrustedFile openLibrary(const std::filesystem::path& path);

} // namespace platform
