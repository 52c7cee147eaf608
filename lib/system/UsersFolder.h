#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "system/Sessions.h"

namespace common::util {

// The client keeps two folders for each user of the computer, so that each file has one writer. Whatever
// their windows write lies in "appdata", and in an agent's what they have said in other clients. Nobody
// else's write there, and the service only looks at single files that it knows by name: who owns a folder can
// lead it elsewhere, fill it, or hold on to what is in it. What the service knows of them lies in "service",
// where their windows can read it.
struct UsersFolders {
    std::filesystem::path ofWindows;
    std::filesystem::path ofService;
};
// In whichever installation, and whether or not they are there.
UsersFolders usersFoldersIn(const std::filesystem::path& installation,
                            const std::wstring& user = wts::GetServedUserName());
// Whose it is, by its name.
std::string userOf(const std::filesystem::path& folder);
// Of all whom the service there knows.
std::vector<UsersFolders> findUsersFolders(const std::filesystem::path& installation);

// The windows' own, made when missing.
std::filesystem::path getUsersFolder();

} // namespace common::util
