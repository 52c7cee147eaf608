#pragma once

#include <filesystem>
#include <string>
#include <system_error>

// The folders of the client. Each has one kind of writer:
//
//   Folder                 Written by                   Read by
//   the programs' own      the process checker and      the same two
//                          the main process
//   service                the same two                 the same two
//   service/user (NAME)    the same two                 this user's windows
//   appdata                every process, for its log   the signed-in user
//   appdata/user (NAME)    this user's windows          the main process, single files that it knows by name
namespace common::util {

// The process's executable file, and its folder.
std::filesystem::path getModulePath();
std::filesystem::path getModuleDirectory();

// An agent's installer names that folder after the company. Empty when the name is no company's number.
std::string getCompanyOfFolder();

// "appdata", made when missing. Users write there, so a Windows service opens its files by common/Files.h.
std::filesystem::path getAppDataFolder();
// "service", made when missing: crash reports, events that wait for the servers, passwords.
std::filesystem::path getServiceFolder();
// In "service", for logs that no user may keep the client from writing.
std::filesystem::path getServiceLogFolder();

std::filesystem::path getCurrentDirectory();
std::filesystem::path getSystemDirectory();

// Makes the folder and all folders above it, and keeps other users out.
std::error_code createPrivateDirectory(const std::filesystem::path& path);

} // namespace common::util
