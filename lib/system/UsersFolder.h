#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "system/Sessions.h"

namespace common::util {

// In "appdata", each user of the computer has a folder for what their windows write, and for what these have
// to know. Nobody else's windows write there, so what one has said there is theirs alone. An agent looks into
// all of them: whoever comes next may only have changed to their own account.
std::filesystem::path getUsersFolder(const std::wstring& user = wts::GetServedUserName());
// The same in another installation, whether or not it is there.
std::filesystem::path usersFolderIn(const std::filesystem::path& installation,
                                    const std::wstring& user = wts::GetServedUserName());
// Of all who have one there.
std::vector<std::filesystem::path> findUsersFolders(const std::filesystem::path& appData);

} // namespace common::util
