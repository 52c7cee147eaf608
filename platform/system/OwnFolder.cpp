#include "platform/system/OwnFolder.h"

#include "platform/state/PrivateFolder.h"

namespace platform {

std::error_code makeOwnFolder(const std::filesystem::path& path) {
    auto error = makePrivateFolder(path);
    // A folder that exists may be open to other users.
    if (!error) std::filesystem::permissions(path / ".", std::filesystem::perms::owner_all, error);
    return error;
}

} // namespace platform
