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

// "appdata" beside the executable, made when missing: log files and what else belongs to one installation.
// Empty when it cannot be made.
std::filesystem::path getAppDataFolder();

std::filesystem::path getCurrentDirectory();
std::filesystem::path getSystemDirectory();

// Makes the folder, open to every signed-in user, so that a user's processes can write where the service has
// made it; what is written there goes through SharedFile.h. A folder that exists stays open or closed.
bool createAndSetFullAccessRightsToDirectory(const std::filesystem::path& path);

// Makes the folder, with those above it, and keeps the computer's other users out.
std::error_code createPrivateDirectory(const std::filesystem::path& path);

} // namespace common::util
