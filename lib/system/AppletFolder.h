#pragma once

#include <filesystem>

// The folders in which sessions' clients run.
namespace common::util {

// In the user's local application data. Empty when Windows has no such folder.
std::filesystem::path appletBaseFolder();

// Makes a new folder there for a session's client. Empty when that fails.
std::filesystem::path createAppletTempFolder();

// Deletes a client's folder, also while its programs run, and follows no links. What is still in use after a
// second gets another name, and Windows deletes it at the next restart. So the place is free at once.
bool removeFolder(const std::filesystem::path& path);

} // namespace common::util
