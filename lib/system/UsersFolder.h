#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "system/Sessions.h"

namespace common::util {

// The client keeps two folders for each user of the computer, so that each file has one writer. Whatever
// their windows write lies in "appdata", where the service only looks at single files that it knows by name.
// What the windows have to know lies in "service".
struct UsersFolders {
    std::filesystem::path ofWindows;
    std::filesystem::path ofService;
};
// In whichever installation, and whether or not they are there.
UsersFolders usersFoldersIn(const std::filesystem::path& installation,
                            const std::wstring& user = wts::GetServedUserName());
// Of all whom the service there knows.
std::vector<UsersFolders> findUsersFolders(const std::filesystem::path& installation);

// The windows' own, made when missing.
std::filesystem::path getUsersFolder();

} // namespace common::util
