#pragma once

#include <filesystem>

namespace common {

// What the running program has been installed as, found out once. The folder tells it:
//
//   Folder                                        What runs there
//   the download                                  the first start, which goes on in a copy
//   Veyradesk Remote Support Applet/QDM….tmp      that copy, in its user's local data
//   Veyradesk Remote Support Sessions/…           a session that has a Windows service
//   Veyradesk Remote Support Unattended/COMPANY   the agent of a company
struct Installation {
    static const Installation& own();

    // Has the programs, and all that the client keeps.
    const std::filesystem::path folder;
    // Has the settings of a company beside its programs. All others are for a session.
    const bool isAgent;
    // No standard user can replace anything there.
    const bool isProtected;
    // Nobody keeps anything else there, so that it can go with the session.
    const bool isSessionsOwn;
    // Where a session's service was a client of its user's before: the same folder for all others.
    const std::filesystem::path first;
};

// The same of whichever folder has a client's programs.
std::filesystem::path firstFolderOf(const std::filesystem::path& folder);
// There this file tells of the first one.
inline constexpr char firstFolderFile[] = "first-folder";

} // namespace common
