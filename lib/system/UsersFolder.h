#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "system/Sessions.h"

namespace common::util {

// The client's two folders for a user of the computer, so that each file has one writer. The user's windows
// write to the first one, in "appdata". A service writes to the second one, in "service", what the windows
// have to know.
struct UsersFolders {
    std::filesystem::path ofWindows;
    std::filesystem::path ofService;
};
// The user's folders in an installation. They may be missing.
UsersFolders usersFoldersIn(const std::filesystem::path& installation,
                            const std::wstring& user = wts::GetServedUserName());
// The folders of all users who have one in "service".
std::vector<UsersFolders> findUsersFolders(const std::filesystem::path& installation);

// The folder of this user's windows. Makes it when it is missing.
std::filesystem::path getUsersFolder();

} // namespace common::util
