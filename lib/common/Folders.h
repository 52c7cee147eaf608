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

// "appdata" in the installation, made when missing: logs, and a folder for each user's windows. The users
// write there, so a service opens its files by common/OwnFile.h.
std::filesystem::path getAppDataFolder();
// "service" beside it, where no user writes: crash reports, events that wait for the servers, passwords.
std::filesystem::path getServiceFolder();
// In it, for logs that nobody may keep from being written.
std::filesystem::path getServiceLogFolder();

std::filesystem::path getCurrentDirectory();
std::filesystem::path getSystemDirectory();

// Makes the folder, with those above it, and keeps other users out. One that they could write to gets another
// name.
std::error_code createPrivateDirectory(const std::filesystem::path& path);

} // namespace common::util
