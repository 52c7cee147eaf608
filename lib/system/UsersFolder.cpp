#include "system/UsersFolder.h"

#include <algorithm>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "text/Text.h"

namespace common::util {
namespace {

// No folder's name may end in every sign that a user's can.
constexpr char prefix[] = "user (", suffix = ')';

} // namespace

std::filesystem::path usersFolderIn(const std::filesystem::path& installation, const std::wstring& user) {
    auto name = prefix + text::toUtf8(user) + suffix;
    // No name has this sign.
    std::replace(name.begin(), name.end(), '\\', '@');
    return installation / getAppDataFolder().filename() / name;
}

std::filesystem::path getUsersFolder(const std::wstring& user) {
    const auto folder = usersFolderIn(getModuleDirectory(), user);
    if (const auto error = createPrivateDirectory(folder))
        Logger("UsersFolder").error("cannot make %s: %s", folder.c_str(), error.message().c_str());
    return folder;
}

std::vector<std::filesystem::path> findUsersFolders(const std::filesystem::path& appData) {
    std::vector<std::filesystem::path> folders;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(appData, missing)) {
        // A link would lead to another one's.
        const bool isFolder = entry.symlink_status(missing).type() == std::filesystem::file_type::directory;
        if (isFolder && entry.path().filename().string().rfind(prefix, 0) == 0)
            folders.push_back(entry.path());
    }
    return folders;
}

} // namespace common::util
