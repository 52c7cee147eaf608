#include "system/UsersFolder.h"

#include <algorithm>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "text/Text.h"

namespace common::util {
namespace {

// A folder's name can't end with each sign that a user's name can end with.
constexpr char prefix[] = "user (", suffix = ')';
constexpr char windowsFolder[] = "appdata", serviceFolder[] = "service";

UsersFolders foldersOf(const std::filesystem::path& installation, const std::string& name) {
    return {installation / windowsFolder / name, installation / serviceFolder / name};
}

} // namespace

UsersFolders usersFoldersIn(const std::filesystem::path& installation, const std::wstring& user) {
    auto name = prefix + text::toUtf8(user) + suffix;
    // No user's name has this sign.
    std::replace(name.begin(), name.end(), '\\', '@');
    return foldersOf(installation, name);
}

std::vector<UsersFolders> findUsersFolders(const std::filesystem::path& installation) {
    std::vector<UsersFolders> folders;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(installation / serviceFolder, missing)) {
        const auto name = entry.path().filename().string();
        if (name.rfind(prefix, 0) == 0) folders.push_back(foldersOf(installation, name));
    }
    return folders;
}

std::filesystem::path getUsersFolder() {
    const auto folder = usersFoldersIn(getModuleDirectory()).ofWindows;
    if (const auto error = createPrivateDirectory(folder))
        Logger("UsersFolder").error("cannot make %s: %s", folder.c_str(), error.message().c_str());
    return folder;
}

} // namespace common::util
