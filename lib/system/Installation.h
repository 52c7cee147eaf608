#pragma once

#include <filesystem>

namespace common {

// What kind of installation the running program belongs to. Found out once. The folder tells it:
//
//   Folder                                        What runs there
//   the download                                  the first start, which goes on in a copy
//   Veyradesk Remote Support Applet/QDM….tmp      that copy, in its user's local data
//   Veyradesk Remote Support Sessions/…           a session that has a Windows service
//   Veyradesk Remote Support Unattended/COMPANY   the agent of a company
struct Installation {
    static const Installation& own();

    // The folder of the programs, and of all files that the client keeps.
    const std::filesystem::path folder;
    // Whether it is an agent's, with a company's parameters. All others are for a session.
    const bool isAgent;
    // Whether no standard user can replace anything there.
    const bool isProtected;
    // Whether only the client's files lie there, so that the folder can be removed with the session.
    const bool isSessionsOwn;
    // The folder where the session has begun. It differs from `folder` when the client has become a service.
    const std::filesystem::path first;
};

// The first folder of the client in any folder.
std::filesystem::path firstFolderOf(const std::filesystem::path& folder);
// The file that names the first folder.
inline constexpr char firstFolderFile[] = "first-folder";

} // namespace common
