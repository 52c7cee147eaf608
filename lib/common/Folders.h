#pragma once

#include <filesystem>
#include <string>
#include <system_error>

namespace common::util {

// The process's executable file, and its folder.
std::filesystem::path getModulePath();
std::filesystem::path getModuleDirectory();

// An agent's installer names that folder after the company. Empty when the name is no company's number.
std::string getCompanyOfFolder();

// "appdata" in the installation, made when missing: log files, and a folder of each user for their windows,
// see system/UsersFolder.h. Only the installation's processes ever get in, and with the windows whoever sits
// at the computer: common/OwnFile.h keeps a service from being led elsewhere. A client that can't have one
// where it lies begins elsewhere, see application/PrivateStart.h.
std::filesystem::path getAppDataFolder();
// "service" beside it, for what only those processes keep that run as the service does: crash reports, events
// that wait for the servers, passwords. No windows write there, so neither does who sits at the computer.
std::filesystem::path getServiceFolder();
// In it, for logs that nobody may keep from being written.
std::filesystem::path getServiceLogFolder();

std::filesystem::path getCurrentDirectory();
std::filesystem::path getSystemDirectory();

// Makes the folder, with those above it, and keeps the computer's other users out. What they had put there
// before goes with the folder that they could write to, which gets another name.
std::error_code createPrivateDirectory(const std::filesystem::path& path);

} // namespace common::util
